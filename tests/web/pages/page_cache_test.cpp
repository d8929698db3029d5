/*
 * Exercises the page cache: pages are stored under a key, looked up, ordered by how often they
 * were asked for, and dropped when room runs out. A cached page is shared with whoever looked it
 * up. The settings give the global cache its size, and content types are found from the end of a
 * name.
 */
#include "web/pages/page_cache.h"

#include <gtest/gtest.h>

#include "web/pages/content_types.h"
#include "web/server/web_settings.h"

namespace zv {
namespace {

WebCacheEntry Page(const std::string& key, size_t size) {
  return {.key = key, .name = key, .data = std::string(size, 'x')};
}

std::string Names(const WebPageCache& cache) {
  std::string names;
  for (const CachedPage& page : cache.Entries()) names += page->name;
  return names;
}

TEST(WebPageCacheTest, KeepsWhatIsAskedForMost) {
  WebPageCache cache;
  cache.Store(Page("a", 10));
  EXPECT_EQ(cache.Lookup("a"), nullptr) << "it is off";
  cache.Reset(4 * 1000);
  for (const char* name : {"a", "b", "c"}) cache.Store(Page(name, 700));
  cache.Lookup("c");
  cache.Lookup("c");
  cache.Lookup("b");
  EXPECT_EQ(Names(cache), "cba");
  const CachedPage kept = cache.Lookup("a");
  // The data would come to 3600 of 4000 bytes and a still gives way, so the limit is not compared
  // with the plain sum of data sizes.
  cache.Store(Page("d", 1500));
  EXPECT_EQ(Names(cache), "cbd") << "the least wanted gave way";
  cache.Store(Page("b", 900));
  // Two of the three hits are lookups of b, one before and one after it was replaced.
  EXPECT_EQ(cache.Lookup("b")->hits, 3) << "they stay with the page";
  cache.Store(Page("huge", 5000));
  EXPECT_FALSE(cache.Has("huge"));
  cache.FreeAll();
  EXPECT_EQ(kept->data.size(), 700u) << "somebody is still sending it";
  EXPECT_EQ(cache.PercentUsed(), 0);
}

TEST(WebPageCacheTest, ChangedSettingsKeepWhatFits) {
  gWebSettings.usesCache = true;
  gWebSettings.cacheSize = 10'000;
  WebCacheReset();
  for (const char* name : {"a", "b"}) gWebPageCache.Store(Page(name, 3000));
  gWebPageCache.Lookup("b");
  gWebSettings.cacheSize = 5000;
  // Two pages of 3000 don't fit into 5000. The one that was looked up stays without being stored
  // again.
  WebCacheApplySize();
  EXPECT_EQ(Names(gWebPageCache), "b");
}

TEST(WebPageCacheTest, TypesComeFromTheEndOfTheName) {
  EXPECT_EQ(WebLookupContentType("/a/b.HTML").type, "text/html");
  EXPECT_EQ(WebLookupContentType("a.html.bak").type, "");
  // A picture's ending in the middle of the name does not count.
  EXPECT_EQ(WebLookupContentType("x.gif.php").flags, kNeverServed);
  EXPECT_EQ(WebLookupContentType("image/gif").flags, kCachedPicture);
  EXPECT_EQ(WebLookupContentType("").flags, 0);
}

}  // namespace
}  // namespace zv
