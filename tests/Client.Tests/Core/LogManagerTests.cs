using Engine;

namespace Kestrun.Tests.Core;

public sealed class LogManagerTests : ClientTest
{
    private const string USER = "ann";

    /// <summary>
    /// A text that is long enough to fill a log quickly. Each line with it begins with another number, because the log
    /// leaves out repeated lines.
    /// </summary>
    private static readonly string mLongText = new('x', 100_000);

    /// <summary>Before the first frame, the log only collects lines. Afterwards it writes them at once.</summary>
    public LogManagerTests() => Step();

    private static string LogFolder => Path.GetFullPath(App.DataPath + "/../Logs");

    [Fact]
    public void A_log_file_contains_the_time_the_level_and_the_text_of_each_line()
    {
        LogManager.Instance.InitLog(USER);
        LogHelper.Info("hello");
        LogHelper.Error("oh");

        string text = ReadLog(USER);
        // In the file, DEBUG stands for all lines that are no warnings or errors.
        Assert.Matches(@"(?m)^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d,\d{3} \[DEBUG\]: hello$", text);
        // An error has its stack trace below it.
        Assert.Matches(@"\[DEBUG\]: hello\n.* \[ERROR\]: oh\n +at ", text);
        Assert.Single(Errors);
    }

    [Fact]
    public void Each_user_has_a_log_file_of_their_own()
    {
        // An empty name is no user.
        LogManager.Instance.InitLog("");
        LogHelper.Info("before the first user");
        LogManager.Instance.InitLog("ann");
        LogHelper.Info("a line for ann");
        Assert.Matches(@"\[DEBUG\]: before the first user\n.*\[DEBUG\]: a line for ann\n$", ReadLog("ann"));

        LogManager.Instance.InitLog("bob");
        LogHelper.Warning("a line for bob");

        Assert.DoesNotContain("a line for bob", ReadLog("ann"));
        Assert.EndsWith("[WARNING]: a line for bob\n", ReadLog("bob"));
        Assert.Equal(2, Directory.GetFiles(LogFolder).Length);
    }

    [Fact]
    public void A_user_name_cannot_lead_to_another_folder()
    {
        LogManager.Instance.InitLog("../../bob");
        LogHelper.Info("hello");

        Assert.EndsWith("[DEBUG]: hello\n", ReadLog("______bob"));
    }

    /// <summary>A text can end with half a surrogate pair if it was cut there.</summary>
    [Fact]
    public void A_line_with_half_a_character_is_written_and_so_are_the_lines_after_it()
    {
        LogManager.Instance.InitLog(USER);
        LogHelper.Info("half \uD83D");
        LogHelper.Info("next line");

        Assert.Matches(@"half \uFFFD\n.*: next line\n$", ReadLog(USER));
    }

    [Fact]
    public void Only_the_newest_megabyte_of_lines_waits_for_the_first_user()
    {
        // Each of these lines has 100,000 characters, so only the last ten of them are kept.
        LogManager manager = LogManager.Instance;
        for (int i = 0; i < 100; i++)
            LogHelper.Info($"{i} {mLongText}");

        manager.InitLog(USER);
        LogHelper.Info("the end");

        string text = ReadLog(USER);
        Assert.InRange(text.Length, 900_000, 1_100_000);
        Assert.Contains("[DEBUG]: 99 x", text);
        Assert.EndsWith("[DEBUG]: the end\n", text);
    }

    [Fact]
    public void Log_files_never_fill_the_disk()
    {
        const int OLD_FILE_COUNT = 6;
        const int KEPT_FILE_COUNT = KxLogWriter.MAX_OLD_FILES_SIZE / KxLogWriter.MAX_FILE_SIZE;
        Directory.CreateDirectory(LogFolder);
        for (int day = 1; day <= OLD_FILE_COUNT; day++)
        {
            string file = $"{LogFolder}/log_2020010{day}_{USER}.txt";
            File.WriteAllBytes(file, new byte[KxLogWriter.MAX_FILE_SIZE]);
            File.SetLastWriteTimeUtc(file, new DateTime(2020, 1, day, 0, 0, 0, DateTimeKind.Utc));
        }

        // These lines fill the new file three times.
        LogManager.Instance.InitLog(USER);
        for (int i = 0; i < 250; i++)
            LogHelper.Info($"{i} {mLongText}");

        FileInfo[] files = new DirectoryInfo(LogFolder).GetFiles();
        Assert.Equal(KEPT_FILE_COUNT, files.Count(file => file.Name.StartsWith("log_2020", StringComparison.Ordinal)));
        // Besides the old files there are the new one and the last one that was full, which can be slightly too large.
        Assert.True(files.Sum(file => file.Length) < KxLogWriter.MAX_OLD_FILES_SIZE + 2.1 * KxLogWriter.MAX_FILE_SIZE);
        string text = ReadLog(USER);
        Assert.StartsWith("(This file was full.", text);
        Assert.Contains("[DEBUG]: 249 x", text);
    }

    [Fact]
    public void If_the_log_file_cannot_be_written_only_one_error_is_logged()
    {
        Directory.CreateDirectory(DataFolder);
        File.WriteAllText(LogFolder, "a file where the folder should be");

        LogManager.Instance.InitLog(USER);
        for (int i = 0; i < 5; i++)
            LogHelper.Info("lost");
        Step(5);

        Assert.Contains("can't be written", Assert.Single(Errors));
    }

    [Theory]
    [InlineData("a_b_c_d_e", "a_b_c_77_e")]
    [InlineData("a_b_c_d", "a_b_c_d")]
    public void The_resource_version_of_the_package_replaces_the_fourth_of_five_parts_of_the_version_text(
        string versionInSettings, string expectedVersion)
    {
        WritePackageFile("platform.txt", $$"""{ "verInfo": "{{versionInSettings}}" }""");
        // The version is found even if the rest of the file is damaged.
        WritePackageFile("Windows/publish.txt", """{ "resVersion" : 77, "broken """);

        Assert.Equal(expectedVersion, LogManager.Instance.GetPlatFormCfg().GetValue("verInfo"));
    }

    [Theory]
    [InlineData("""{ "verInfo": ["a"], "channelKey": "publish" }""")]
    [InlineData("""{ "appId": 100000000000000000000, "channelKey": "publish" }""")]
    public void A_wrong_value_in_the_platform_settings_is_an_error_but_the_log_still_works(string settings)
    {
        WritePackageFile("platform.txt", settings);

        LogManager.Instance.InitLog(USER);
        Assert.Single(Errors);

        LogHelper.Info("hello");
        Assert.EndsWith("[DEBUG]: hello\n", ReadLog(USER));
    }

    [Fact]
    public void Each_write_of_the_bundle_list_replaces_the_old_list()
    {
        Prefs.Set(Setting.IS_LOG_LOADING_AB, 1);
        LogManager.Instance.InitLog(USER);
        foreach (string bundle in new[] { "b", "a", "b" })
            GlobalContext.onLoadResourceAB!(bundle);

        LogManager.Instance.WriteResLog();
        LogManager.Instance.WriteResLog();

        // Each line has a bundle and the hero's level, which is 0 without a hero. An empty line follows the list.
        Assert.Equal("b,0\na,0\n\n", ReadLog("resources"));
    }

    [Fact]
    public void The_second_check_with_the_same_tag_logs_the_time_since_the_first()
    {
        var lines = new List<string>();
        Log.Received += line => lines.Add(line.Text);

        LogHelper.Check("tag");
        LogHelper.Check("tag");
        Step();

        Assert.Matches("^tag use [0-9]+$", Assert.Single(lines));
    }

    /// <summary>Returns the content of the log file that a user has today.</summary>
    internal static string ReadLog(string user)
    {
        using var file = new FileStream(
            $"{LogFolder}/log_{DateTime.Now:yyyyMMdd}_{user}.txt", FileMode.Open, FileAccess.Read, FileShare.ReadWrite);
        return new StreamReader(file).ReadToEnd();
    }
}
