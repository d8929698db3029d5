#include "web/server/web_settings.h"

#include "tests/lang/interp/run/test_methods.h"
#include "toolbox/core/preferences.h"

namespace zv {
namespace {

class WebSettingsTest : public MethodsTest {
 protected:
  WebSettingsTest() {
    gStructure.IsOpen = [] { return true; };
    gStructure.PutResource = [](ResType type, int16_t id, std::string_view bytes) -> OSErr {
      AddToStructure(type, id, bytes);
      return 0;
    };
  }
  static void Store(ResType type, int16_t id, uint32_t value) {
    ByteWriter bytes;
    bytes.U32(value);
    AddToStructure(type, id, bytes.View());
  }
};

TEST_F(WebSettingsTest, HaveDefaults) {
  LoadWebSettings();
  const WebSettings& settings = gWebSettings;
  EXPECT_EQ(settings.port, 80);
  EXPECT_EQ(settings.homePage, "index.html");
  EXPECT_EQ(settings.sessionTimeout, 18000);
  EXPECT_EQ(settings.maximumProcesses, 100);
  EXPECT_EQ(settings.maximumIdle, 10);
  EXPECT_TRUE(settings.allowsSoap);
  EXPECT_EQ(settings.soapPrefix, "proxy_");
}

TEST_F(WebSettingsTest, StayWithinTheirLimits) {
  Store("wprs"_4, -103, 5);
  Store("wcpt"_4, -101, 60000);
  LoadWebSettings();
  EXPECT_EQ(gWebSettings.maximumProcesses, 10);
  EXPECT_EQ(gWebSettings.port, 60000);
  Store("wprs"_4, -103, 20);
  Store("wprs"_4, -102, 50);
  Store("wprs"_4, -101, 30);
  LoadWebSettings();
  EXPECT_EQ(gWebSettings.maximumIdle, 20);
  EXPECT_EQ(gWebSettings.minimumIdle, 20);
  SetWebKeepAliveMax(-2);
  SetWebPriority(-9);
  EXPECT_EQ(gWebSettings.keepAliveMaximum, 3);
  EXPECT_EQ(gWebSettings.priority, 4);
  SetWebSessionTimeout(90);
  EXPECT_EQ(gWebSettings.sessionTimeout, 5400);
  for (const int32_t never : {0, -5, INT32_MAX}) {
    SetWebSessionTimeout(never);
    EXPECT_EQ(gWebSettings.sessionTimeout, INT32_MAX - 1);
  }
}

// Else visitors would need no password any more.
TEST_F(WebSettingsTest, StayAsTheyAreWhenSomeCantBeRead) {
  Store("wpas"_4, -102, 1);
  LoadWebSettings();
  ASSERT_TRUE(gWebSettings.checksPasswords);
  const int32_t unread = CountUnreadPreferences();
  const auto get = gStructure.GetResource;
  gStructure.GetResource = [](ResType, int16_t) -> Handle { return nullptr; };
  gStructure.ReadingError = []() -> OSErr { return -10605; };
  LoadWebSettings();
  gStructure.GetResource = get;
  gStructure.ReadingError = []() -> OSErr { return 0; };
  EXPECT_TRUE(gWebSettings.checksPasswords);
  EXPECT_NE(CountUnreadPreferences(), unread);
}

// Who looks at them, or changes others, leaves visitors what methods have chosen for them.
TEST_F(WebSettingsTest, AreLookedAtBesideThoseInUse) {
  LoadWebSettings();
  gWebSettings.homePage = "shop.html";
  SetWebSessionTimeout(1800);
  {
    const StoredWebSettings stored;
    EXPECT_EQ(gWebSettings.homePage, "index.html");
    gWebSettings.port = 8080;
    SaveWebSettings();
  }
  EXPECT_EQ(gWebSettings.homePage, "shop.html");
  EXPECT_EQ(gWebSettings.sessionTimeout, 108000);
  {
    const StoredWebSettings stored;
    EXPECT_EQ(gWebSettings.port, 8080);
    gWebSettings.homePage = "news.html";
  }
  EXPECT_EQ(gWebSettings.homePage, "news.html");
  EXPECT_EQ(gWebSettings.sessionTimeout, 108000);
}

TEST_F(WebSettingsTest, TakeTheUsersOwnCharacters) {
  std::string map(256, 'x');
  AddToStructure("Webf"_4, -101, map);
  Store("cset"_4, -101, WebSettings::kUserDefinedSet);
  LoadWebSettings();
  EXPECT_EQ(gWebSettings.fromWeb[200], 'x');
  EXPECT_EQ(gWebSettings.toWeb['a'], 'a');
}

TEST_F(WebSettingsTest, ComeBackAsTheyWereSaved) {
  LoadWebSettings();
  gWebSettings.port = 65535;
  gWebSettings.address = 0x7F000001;
  gWebSettings.folder = "/Disk/web";
  gWebSettings.soapPrefix = "p_";
  gWebSettings.maximumRequest = 1000;
  gWebSettings.writesLog = true;
  gWebSettings.characterSet = WebSettings::kUserDefinedSet;
  gWebSettings.toWeb[200] = 7;
  SaveWebSettings();
  gWebSettings = {};
  LoadWebSettings();
  EXPECT_EQ(gWebSettings.port, 65535);
  EXPECT_EQ(gWebSettings.address, 0x7F000001u);
  EXPECT_EQ(gWebSettings.folder, "/Disk/web");
  EXPECT_EQ(gWebSettings.soapPrefix, "p_");
  EXPECT_EQ(gWebSettings.maximumRequest, 1000);
  EXPECT_TRUE(gWebSettings.writesLog);
  EXPECT_EQ(gWebSettings.toWeb[200], 7);
}

}  // namespace
}  // namespace zv
