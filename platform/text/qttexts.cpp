/*
 * Shows Qt's own texts in Portuguese, and numbers and dates as in Portugal. SpeakPortuguese sets
 * the default locale and installs one PortugueseTexts, a translator that holds its phrases in a
 * fixed table instead of loading a .qm file. From then on Qt asks translate() for each text that
 * it looks up, and a phrase that the table lacks stays in English. The call needs a living
 * QApplication and is best made before the first window.
 */
#include "platform/text/qttexts.h"

#include <QApplication>
#include <QHash>
#include <QLocale>
#include <QTranslator>

namespace {

class PortugueseTexts : public QTranslator
{
public:
    using QTranslator::QTranslator;

    // Ignores the context, the disambiguation and the plural number, so an English phrase has one
    // translation wherever it occurs, in the program's own tr() calls too. A missing phrase gives
    // a null QString, which Qt takes as not translated: it asks the next translator and in the end
    // shows the source.
    QString translate(const char *, const char *source, const char *, int) const override
    {
        // The key wraps the caller's characters without copying them, which is enough for a lookup
        // but must not be kept after the call. Bytes are compared, so case, ampersands and line
        // breaks all count.
        return m_texts.value(QByteArray::fromRawData(source, qsizetype(qstrlen(source))));
    }
    // The base class looks for loaded .qm data and, finding none, would call itself empty;
    // installTranslator() would then return false and send no LanguageChange event.
    bool isEmpty() const override { return false; }

private:
    // The English side must equal Qt's source text to the byte, so "Select All" and "&Select All"
    // are two entries. An ampersand marks the letter of the keyboard shortcut. %1 and %2 must
    // survive in the translation, since Qt fills them in afterwards: "%1 File" with PDF becomes
    // "Ficheiro PDF". If a key stood here twice, the later entry would win.
    const QHash<QByteArray, QString> m_texts{
        // Menus of fields and scroll bars
        {"&Undo", "&Anular"},
        {"&Redo", "&Refazer"},
        {"Cu&t", "Cor&tar"},
        {"&Copy", "&Copiar"},
        {"&Paste", "Co&lar"},
        {"Delete", "Eliminar"},
        {"Select All", "Selecionar tudo"},
        {"&Select All", "&Selecionar tudo"},
        {"Copy &Link Location", "Copiar a &ligação"},
        {"&Step up", "&Aumentar"},
        {"Step &down", "&Diminuir"},
        {"Scroll here", "Deslocar para aqui"},
        {"Top", "Início"},
        {"Bottom", "Fim"},
        {"Left edge", "Margem esquerda"},
        {"Right edge", "Margem direita"},
        {"Page up", "Página acima"},
        {"Page down", "Página abaixo"},
        {"Page left", "Página à esquerda"},
        {"Page right", "Página à direita"},
        {"Scroll up", "Deslocar para cima"},
        {"Scroll down", "Deslocar para baixo"},
        {"Scroll left", "Deslocar para a esquerda"},
        {"Scroll right", "Deslocar para a direita"},
        // Buttons
        {"OK", "Ok"},
        {"Save", "Guardar"},
        {"Save All", "Guardar tudo"},
        {"Open", "Abrir"},
        {"&Yes", "&Sim"},
        {"Yes to &All", "Sim a &todos"},
        {"&No", "&Não"},
        {"N&o to All", "Não a t&odos"},
        {"Abort", "Abortar"},
        {"Retry", "Repetir"},
        {"Ignore", "Ignorar"},
        {"Close", "Fechar"},
        {"Cancel", "Cancelar"},
        {"&Cancel", "&Cancelar"},
        {"&OK", "&Ok"},
        {"Discard", "Descartar"},
        {"Help", "Ajuda"},
        {"Apply", "Aplicar"},
        {"Reset", "Repor"},
        {"Restore Defaults", "Repor predefinições"},
        {"Show Details...", "Mostrar detalhes..."},
        {"Hide Details...", "Ocultar detalhes..."},
        // Files
        {"Look in:", "Procurar em:"},
        {"Back", "Anterior"},
        {"Go back", "Voltar atrás"},
        {"Forward", "Seguinte"},
        {"Go forward", "Avançar"},
        {"Parent Directory", "Subir um nível"},
        {"Go to the parent directory", "Subir um nível"},
        {"Create New Folder", "Nova pasta"},
        {"Create a New Folder", "Criar uma pasta"},
        {"List View", "Lista"},
        {"Change to list view mode", "Mostrar como lista"},
        {"Detail View", "Detalhes"},
        {"Change to detail view mode", "Mostrar com detalhes"},
        {"Sidebar", "Locais"},
        {"List of places and bookmarks", "Locais e favoritos"},
        {"Files", "Ficheiros"},
        {"Files of type:", "Tipo:"},
        {"File &name:", "&Ficheiro:"},
        {"&Open", "&Abrir"},
        {"&Save", "&Guardar"},
        {"&Choose", "&Escolher"},
        {"Directory:", "Pasta:"},
        {"Directory", "Pasta"},
        {"Directories", "Pastas"},
        {"Folder", "Pasta"},
        {"File", "Ficheiro"},
        {"File Folder", "Pasta"},
        {"Drive", "Disco"},
        {"Find Directory", "Escolher pasta"},
        {"Save As", "Guardar como"},
        {"All Files (*)", "Todos os ficheiros (*)"},
        {"New Folder", "Nova pasta"},
        {"&New Folder", "&Nova pasta"},
        {"&Rename", "&Mudar o nome"},
        {"&Delete", "&Eliminar"},
        {"Show &hidden files", "Mostrar ficheiros &ocultos"},
        {"Remove", "Remover"},
        {"Recent Places", "Locais recentes"},
        {"My Computer", "Computador"},
        {"Computer", "Computador"},
        {"Name", "Nome"},
        {"Size", "Tamanho"},
        {"Type", "Tipo"},
        {"Kind", "Tipo"},
        {"Date Modified", "Data de modificação"},
        {"%1 File", "Ficheiro %1"},
        {"%1 already exists.\nDo you want to replace it?", "%1 já existe.\nSubstituir?"},
        {"%1\nFile not found.\nPlease verify the correct file name was given.", "%1\nO ficheiro não existe."},
        {"%1\nDirectory not found.\nPlease verify the correct directory name was given.", "%1\nA pasta não existe."},
        {"Are you sure you want to delete '%1'?", "Eliminar \"%1\"?"},
        {"'%1' is write protected.\nDo you want to delete it anyway?", "\"%1\" está protegido.\nEliminar mesmo assim?"},
        {"Could not delete directory.", "Não foi possível eliminar a pasta."},
        // Colours
        {"Select Color", "Escolher cor"},
        {"&Basic colors", "Cores &básicas"},
        {"&Custom colors", "Cores &personalizadas"},
        {"&Add to Custom Colors", "&Juntar às personalizadas"},
        {"&Pick Screen Color", "&Capturar do ecrã"},
        {"Hu&e:", "&Matiz:"},
        {"&Sat:", "&Sat.:"},
        {"&Val:", "Va&lor:"},
        {"&Red:", "&Vermelho:"},
        {"&Green:", "Ver&de:"},
        {"Bl&ue:", "A&zul:"},
        {"A&lpha channel:", "&Opacidade:"},
        {"&HTML:", "&HTML:"},
        {"Cursor at %1, %2\nPress ESC to cancel", "Cursor em %1, %2\nEsc cancela"},
        // Keys
        {"Return", "Enter"},
        {"Space", "Espaço"},
        // Calendar
        {"Today", "Hoje"},
    };
};

}  // namespace

void SpeakPortuguese(QApplication &application)
{
    // Counts for each QLocale that is default-constructed from here on; one made earlier keeps its
    // own formats.
    QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));
    // installTranslator() takes no ownership, so the application is made the parent and deletes
    // the translator at its end. A second call would install a second one.
    application.installTranslator(new PortugueseTexts(&application));
}
