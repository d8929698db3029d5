#pragma once

// The copies of one database, in a folder where other files and the copies of other databases may
// lie. Each says by its content whose copy it is; a name alone makes no file one of them.
//
// A set is "contacts 0012.zvdb", and a folder "contacts 0012" for files that are copied along, with
// a list of them. Sets that clients have asked for are called "contacts by hand 0013.zvdb". While
// one is made, all of it lies in "contacts 0012.new".

#include <filesystem>
#include <optional>
#include <string>
#include <system_error>
#include <vector>

namespace zv::server {

class BackupSets {
 public:
  enum Kind { kPlanned, kByHand };
  struct Set {
    int number = 0;
    std::filesystem::path file;
  };

  explicit BackupSets(const std::filesystem::path& database);

  // The machine and the path of the database. It is stored there, and so in each copy.
  const std::string& GetOwner() const { return fOwner; }
  static constexpr char kOwnerKey[] = "owner";

  // The oldest first. Each is opened: who wants the last one alone asks for that.
  std::vector<Set> List(const std::filesystem::path& folder, Kind kind) const;
  std::optional<Set> FindLast(const std::filesystem::path& folder, Kind kind) const;
  // The last one with all the files that were to come along is among those that stay: it may be the
  // only place where they still are.
  void RemoveOld(const std::filesystem::path& folder, Kind kind, size_t keeps) const;
  void RemoveUnfinished(const std::filesystem::path& folder) const;  // of a server that was cut off

 private:
  friend class NewSet;
  std::string NameOf(Kind kind, int number) const;
  std::vector<Set> ListNamed(const std::filesystem::path& folder, Kind kind) const;  // whose ever
  bool IsOwn(const std::filesystem::path& file) const;

  const std::string fName, fExtension;  // of the database
  const std::string fOwner;
};

// One that is being made. It goes again unless it is finished.
class NewSet {
 public:
  // Numbers that somebody else has taken are passed over.
  NewSet(const BackupSets& sets, const std::filesystem::path& folder, BackupSets::Kind kind,
         int firstNumber);
  ~NewSet();
  NewSet(const NewSet&) = delete;
  NewSet& operator=(const NewSet&) = delete;

  const std::error_code& GetError() const { return fError; }  // why there is no place for it
  std::filesystem::path Database() const;                     // to be written there
  // A place for a file or folder that is copied along. Two of one name get two.
  std::filesystem::path PlaceFor(const std::filesystem::path& item);
  void NoteMissing();  // one of them that can't be copied, or not all of it
  // From now on it counts.
  [[nodiscard]] bool Finish();
  std::filesystem::path Result() const;  // the database in it, then

 private:
  const std::string fExtension;
  std::filesystem::path fPlace, fWork;
  std::error_code fError;
  bool fHasFiles = false;
};

// Made by a server, for whatever database. Such things are never copied along.
bool IsPartOfSet(const std::filesystem::path& item);

}  // namespace zv::server
