/* A plug-in that serves the visitors of the web server over a socket in the file that ZV_WEB_SOCKET
 * names, and looks at what sessions get and answer. Each call that takes time has a thread. */
#include <pthread.h>
#include <stdatomic.h>
#include <stdlib.h>
#include <string.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include "zvweb.h"

/* Made by RunAccept and freed by RunClose; its address is the connection that the program holds in
   between. */
typedef struct Visitor {
  int socket;
  atomic_int calls; /* pending */
} Visitor;

/* The parameters of a call for its thread. Each kind of call fills only the members that it uses;
   for sending, room is the number of bytes. */
typedef struct Call {
  void (*run)(struct Call*);
  Visitor* visitor;
  void* buffer;
  int32_t* length;
  int32_t room;
  intptr_t* connection;
  int32_t* status;
} Call;

static int gListener = -1;

static void* RunCall(void* data) {
  Call* call = data;
  call->run(call);
  free(call);
  return NULL;
}

static void Begin(Call call) {
  Call* own = malloc(sizeof *own);
  pthread_t thread;
  *own = call;
  /* Counted before the thread starts, so that RunClose can't overlook a call that is on its way. */
  if (call.visitor) ++call.visitor->calls;
  if (pthread_create(&thread, NULL, RunCall, own) == 0) {
    pthread_detach(thread);
  } else {
    /* Without a thread the call runs right here, and the caller waits until it is done. */
    RunCall(own);
  }
}

/* The caller may forget the call as soon as it reads the status. */
static void End(const Call* call, int32_t status) {
  Visitor* visitor = call->visitor;
  /* Releasing makes the results written before, such as a length, visible to whoever reads the
     status with acquire. */
  __atomic_store_n(call->status, status, __ATOMIC_RELEASE);
  /* The last access to the visitor. Once the count has dropped, RunClose may free it. */
  if (visitor) --visitor->calls;
}

static void RunAccept(Call* call) {
  const int socket = accept(gListener, NULL, NULL);
  /* If either step fails, the connection becomes 0 and the status -1. */
  Visitor* visitor = socket >= 0 ? calloc(1, sizeof *visitor) : NULL;
  if (visitor) visitor->socket = socket;
  *call->connection = (intptr_t)visitor;
  End(call, visitor ? 0 : -1);
}

static void RunReceive(Call* call) {
  /* An error and the end of the connection look the same to the caller: length 0 with status 0. */
  const ssize_t length = recv(call->visitor->socket, call->buffer, (size_t)call->room, 0);
  *call->length = length > 0 ? (int32_t)length : 0;
  End(call, 0);
}

static void RunSend(Call* call) {
  const char* bytes = call->buffer;
  int32_t left = call->room;
  while (left > 0) {
    /* A socket may take only part of the bytes, so the rest is sent in further rounds.
       MSG_NOSIGNAL turns a closed connection into an error here; otherwise SIGPIPE could end the
       whole process. */
    const ssize_t length = send(call->visitor->socket, bytes, (size_t)left, MSG_NOSIGNAL);
    if (length <= 0) break;
    bytes += length;
    left -= (int32_t)length;
  }
  End(call, left > 0 ? -1 : 0);
}

static void RunClose(Call* call) {
  Visitor* visitor = call->visitor;
  /* Threads that are blocked in recv or send return now. The count then falls to 1, which is this
     call itself, and only after that may the visitor go. */
  shutdown(visitor->socket, SHUT_RDWR); /* ends the others */
  while (visitor->calls > 1) usleep(1000);
  close(visitor->socket);
  /* End must not lower the count in memory that is already freed. */
  call->visitor = NULL;
  free(visitor);
  End(call, 0);
}

static void Accept(int32_t* status, intptr_t* connection) {
  Begin((Call){.run = RunAccept, .connection = connection, .status = status});
}

static void Receive(intptr_t connection, void* buffer, int32_t* length, int32_t* status) {
  /* The length is used both ways: it holds the room now and is overwritten with what came, so the
     room is copied before the thread starts. */
  Begin((Call){.run = RunReceive,
               .visitor = (Visitor*)connection,
               .buffer = buffer,
               .length = length,
               .room = *length,
               .status = status});
}

static void Send(intptr_t connection, const void* bytes, int32_t length, int32_t* status) {
  Begin((Call){.run = RunSend,
               .visitor = (Visitor*)connection,
               .buffer = (void*)bytes,
               .room = length,
               .status = status});
}

static void Close(intptr_t connection, int32_t* status) {
  Begin((Call){.run = RunClose, .visitor = (Visitor*)connection, .status = status});
}

/* Both keep the length of the text, which the head of a reply tells. */
static const char* Replace(const char* text, int32_t length, int32_t* newLength, const char* old,
                           const char* new) {
  /* Changes only the first place where the old text occurs. Without one the answer is null, and
     newLength stays untouched. */
  const char* place = memmem(text, (size_t)length, old, strlen(old));
  char* changed = place ? malloc((size_t)length) : NULL;
  if (!changed) return NULL;
  memcpy(changed, text, (size_t)length);
  /* Both texts must be equally long; the pairs used below have 6 characters each. */
  memcpy(changed + (place - text), new, strlen(new));
  *newLength = length;
  return changed;
}

static const char* FilterRequest(const char* text, int32_t length, int32_t* newLength) {
  return Replace(text, length, newLength, "/first", "/other");
}

static const char* FilterReply(const char* text, int32_t length, int32_t* newLength) {
  return Replace(text, length, newLength, "secret", "******");
}

/* Frees what Replace has allocated; the program gets it along with the filters. */
static void Release(const char* text) { free((void*)text); }

static int Listen(const char* path) {
  struct sockaddr_un address = {.sun_family = AF_UNIX};
  /* The path must fit with its zero byte, which strcpy writes too. */
  if (strlen(path) >= sizeof address.sun_path) return 0;
  strcpy(address.sun_path, path);
  gListener = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  /* bind also fails if the path exists already, and then the plug-in offers neither streams nor
     filters. */
  return bind(gListener, (struct sockaddr*)&address, sizeof address) == 0 &&
         listen(gListener, 50) == 0;
}

/* Everything happens at the start; other selectors are ignored. The socket has to listen before
   the program gets the functions, because RunAccept waits on it. */
ZV_PLUGIN_ENTRY {
  (void)data;
  (void)result;
  const char* path = getenv("ZV_WEB_SOCKET");
  if (selector != kZvInitialise || !path || !Listen(path)) return;
  const ZvHostCall host = ((ZvInitBlock*)params)->host;
  HostCallBlock streams = {.long1 = (intptr_t)Accept,
                           .long2 = (intptr_t)Receive,
                           .long3 = (intptr_t)Send,
                           .long4 = (intptr_t)Close};
  host(-kZvServeWeb, &streams);
  HostCallBlock filters = {
      .long1 = (intptr_t)FilterRequest, .long2 = (intptr_t)FilterReply, .long3 = (intptr_t)Release};
  host(-kZvFilterWeb, &filters);
}
