-- The installation's keys, so that a new workstation and a restored backup can have them. A copy of the data for
-- outsiders goes without the rows of CHAVES_SELO and CHAVES_SUPERVISOR.

-- The seal keys that the database has had; the highest version is in use.
CREATE TABLE CHAVES_SELO (
    CS_VERSAO  INTEGER NOT NULL,
    CS_ID      VARCHAR(12) NOT NULL,        -- as the seals name it
    CS_COFRE   BLOB SUB_TYPE 0,             -- the other keys, enciphered under this one
    CS_REVISAO INTEGER DEFAULT 0 NOT NULL,  -- counts the changes of CS_COFRE
    CONSTRAINT CHAVES_SELO_PK PRIMARY KEY (CS_VERSAO)
);

-- The public halves of the signing keys; the highest version is in use.
CREATE TABLE CHAVES_ASSINATURA (
    CA_VERSAO  INTEGER NOT NULL,        -- as in HASHCONTROL
    CA_PUBLICA VARCHAR(1000) NOT NULL,  -- PEM
    CONSTRAINT CHAVES_ASSINATURA_PK PRIMARY KEY (CA_VERSAO)
);

-- A seal key, enciphered under a supervisor's password.
CREATE TABLE CHAVES_SUPERVISOR (
    CODIGO_UTILIZADOR INTEGER NOT NULL,
    CS_ID             VARCHAR(12) NOT NULL,
    CSU_DERIVACAO     VARCHAR(100) NOT NULL,  -- cost and salt
    CSU_CHAVE         BLOB SUB_TYPE 0 NOT NULL,
    CONSTRAINT CHAVES_SUPERVISOR_PK PRIMARY KEY (CODIGO_UTILIZADOR, CS_ID)
);

SET TERM ^ ;

CREATE TRIGGER USERS_CHAVES_AUD FOR USERS AFTER UPDATE OR DELETE AS
BEGIN
    IF (DELETING OR NEW.SUPERVISIONA <> 'S' OR NEW.INIBIDO = 'S') THEN
        DELETE FROM CHAVES_SUPERVISOR WHERE CODIGO_UTILIZADOR = OLD.CODIGO_UTILIZADOR;
END^

SET TERM ; ^
