/*
 * Starts zvserver and PostgreSQL as processes and stops them again, with a small client for the
 * latter. Both servers keep their files under the one folder that Folder makes at its first call.
 * Constructors return once the server can be used, and destructors wait until its process is gone.
 * Whatever goes wrong ends in Require, which stops the whole program.
 */
#pragma once

// The servers that measurements talk to, each in a process of its own and with its data in a
// temporary folder.

#include <libpq-fe.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

namespace zv {

// Made at the first call and removed at exit. A static server calls this while it is being
// constructed, so it is destroyed before the folder is.
inline const std::string& Folder() {
  static const struct TemporaryFolder {
    TemporaryFolder() {
      path = std::filesystem::temp_directory_path() / "zvbench-XXXXXX";
      // mkdtemp replaces the six X in place, so `path` then holds the real name.
      if (!mkdtemp(path.data())) std::abort();
      // mkdtemp gives access to the owner alone; this lets processes of other users read the
      // folder too.
      std::filesystem::permissions(path, std::filesystem::perms(0755));
    }
    ~TemporaryFolder() {
      // With an error code remove_all reports instead of throwing, and an exception leaving a
      // destructor would end the program.
      std::error_code ignored;
      std::filesystem::remove_all(path, ignored);
    }
    std::string path;
  } folder;
  return folder.path;
}

inline void Require(bool isDone, const char* what) {
  if (isDone) return;
  std::fprintf(stderr, "%s failed\n", what);
  // exit, unlike abort, still destroys static objects, so static servers are stopped and the
  // folder is removed.
  std::exit(1);
}

class ZvServer {
 public:
  // `source` is the text of its database; files that it names lie in the folder. One with forms
  // needs the command that compiles them.
  explicit ZvServer(std::string_view source, const char* formcomp = nullptr) {
    const std::string database = Folder() + "/served.zvdb", text = Folder() + "/served.zvt";
    std::ofstream(text) << source;
    std::string build = ZV_SERVER " --build " + text + " -o " + database;
    if (formcomp) {
      const std::string forms = Folder() + "/served.rsrc";
      // The forms are compiled first, and && keeps the build from running if that fails.
      build = formcomp + (" -o " + forms + " " + text + " && " + build + " --add " + forms);
    }
    Require(std::system(build.c_str()) == 0, "building");
    int ready[2];
    // The server writes its port into this pipe when it is ready, so reading from it both waits
    // for the start and learns the port.
    Require(pipe(ready) == 0, "a pipe");
    fProcess = fork();
    if (fProcess == 0) {
      // Port 0 leaves the choice to the system. execl returns only on failure, and then _exit
      // skips the exit handlers, which in this copy of the process would delete the folder of its
      // parent.
      execl(ZV_SERVER, ZV_SERVER, database.c_str(), "--port", "0", "--ready-fd",
            std::to_string(ready[1]).c_str(), nullptr);
      _exit(1);
    }
    // The parent must give up its writing end: if the server dies early, the read then returns 0
    // and fails instead of waiting for good.
    close(ready[1]);
    char port[16] = {};
    // One byte less than the array holds, so the text stays terminated for atoi.
    Require(read(ready[0], port, sizeof port - 1) > 0, "zvserver");
    close(ready[0]);
    fPort = static_cast<uint16_t>(std::atoi(port));
  }
  ~ZvServer() {
    kill(fProcess, SIGTERM);
    kill(fProcess, SIGINT);  // the second request doesn't wait for clients
    waitpid(fProcess, nullptr, 0);
  }
  ZvServer(const ZvServer&) = delete;

  uint16_t Port() const { return fPort; }

 private:
  pid_t fProcess = -1;
  uint16_t fPort = 0;
};

class PostgresServer {
 public:
  static constexpr uint16_t kPort = 54321;

  PostgresServer() {
    const std::string folder = Folder() + "/postgres", port = std::to_string(kPort);
    Require(std::system((ZV_START_POSTGRES " " + folder + " " + port).c_str()) == 0, "PostgreSQL");
    // The start command leaves the process number in a file, and the destructor needs it.
    std::ifstream(folder + "/pid") >> fProcess;
  }
  ~PostgresServer() {
    // SIGINT asks PostgreSQL to shut down without waiting for its clients. Signal 0 sends nothing
    // and only tells whether the process still exists, which the loop asks every 10 ms.
    kill(fProcess, SIGINT);
    while (kill(fProcess, 0) == 0) usleep(10'000);
  }
  PostgresServer(const PostgresServer&) = delete;

 private:
  pid_t fProcess = -1;
};

class PostgresClient {
 public:
  // A failed connection isn't noticed here but at the first Run, where PQexec gives no good
  // result.
  PostgresClient()
      : fConnection(PQconnectdb(("host=127.0.0.1 dbname=postgres user=bench port=" +
                                 std::to_string(PostgresServer::kPort))
                                    .c_str())) {}
  ~PostgresClient() { PQfinish(fConnection); }
  PostgresClient(const PostgresClient&) = delete;

  void Run(const char* sql) {
    PGresult* result = PQexec(fConnection, sql);
    const ExecStatusType status = PQresultStatus(result);
    // Queries that return rows end with the first status, other commands with the second.
    Require(status == PGRES_TUPLES_OK || status == PGRES_COMMAND_OK, sql);
    PQclear(result);
  }

 private:
  PGconn* const fConnection;
};

// With one client.
class Postgres {
 public:
  void Run(const char* sql) { fClient.Run(sql); }

 private:
  // Declared before the client, so it is up before the client connects and stops after the client
  // has gone.
  const PostgresServer fServer;
  PostgresClient fClient;
};

}  // namespace zv
