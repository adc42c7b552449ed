#pragma once

#include <QDateTime>
#include <QMap>
#include <QString>

#include <optional>
#include <span>

// The copy of the support requests that all workstations and companies of a database share: APP_SUPPORT.

namespace SupportOperation {
constexpr int PaymentProof = 2;
constexpr int ValidateTemplates = 7;
}  // namespace SupportOperation

struct TSupportOperation
{
    int code;
    const char *text;
    bool offered = true;  // for new requests
};
// In the order of their texts.
std::span<const TSupportOperation> SupportOperations();
QString OperationText(int code);

// Whatever is not answered is pending.
namespace ReplyState {
constexpr int Waiting = 0;
constexpr int Answered = 1;
constexpr int InProgress = 2;
}  // namespace ReplyState

struct TSupportReply
{
    int state = ReplyState::Waiting;
    QDateTime date = {};
    QString annexes = {};     // the computer, then the folder
    QByteArray message = {};  // a stream of the rich-text editor
};

struct TSupportRequest
{
    static constexpr int SubjectLength = 100;

    int number = 0;  // the server's
    int operation = 0;
    QDateTime registered = {};
    QString subject = {};
    QString annexes = {};         // the computer, then one path a line
    QByteArray description = {};  // a stream of the rich-text editor
    TSupportReply reply = {};
};

std::optional<TSupportRequest> LoadSupportRequest(int number);
// Replaces the row of that number, which another workstation may have copied from the server meanwhile.
void StoreSupportRequest(const TSupportRequest &request);
void StoreSupportReply(int number, const TSupportReply &reply);
// Leaves a request alone whose answer another workstation has stored meanwhile.
void StorePendingState(int number, bool inProgress);
// An answer that can be read while its request stays pending. As above, it replaces no whole answer.
void StoreIncompleteReply(int number, const TSupportReply &reply);

bool HasPendingRequest(int operation);
// By the requests' numbers.
QMap<int, int> SupportRequestStates();
