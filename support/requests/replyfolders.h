#pragma once

#include <QString>

// The folders on the user's desktop that take the attachments of answers, one for each request. The routines answer a
// note on what went wrong, or an empty text.

// Empty when there is no desktop.
QString ReplyFolder(int number);
QString MakeReplyFolder(int number);
// The files of a zip archive, without its folders. A hostile or damaged one leaves nothing.
QString UnpackReply(int number, const QByteArray &archive);
