using System.Text.RegularExpressions;
using Engine;

namespace Kestrun.Tests.Core;

public sealed class LogManagerTests : ClientTest
{
    private static string Logs => Path.GetFullPath(App.DataPath + "/../Logs");

    [Fact]
    public void Lines_go_into_the_file_of_the_user_and_day_at_once()
    {
        Step();
        LogManager.Instance.InitLog("");
        LogHelper.Info("before anybody");
        LogManager.Instance.InitLog("ann");
        LogHelper.Info("hello");
        LogHelper.Error("oh");
        string text = Read("ann");
        Assert.Matches(@"(?m)^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d,\d{3} \[DEBUG\]: before anybody$", text);
        Assert.Matches(@"\[DEBUG\]: hello\n.* \[ERROR\]: oh\n +at ", text);

        LogManager.Instance.InitLog("../../bob");
        LogHelper.Warning("mine");
        Assert.DoesNotContain("mine", Read("ann"));
        Assert.EndsWith("[WARNING]: mine\n", Read("______bob"));
        Assert.Equal(2, Directory.GetFiles(Logs).Length);
        Assert.Single(Errors);
    }

    /// <summary>Names and messages that were cut may end so.</summary>
    [Fact]
    public void A_line_with_half_a_character_is_written_and_so_are_all_others()
    {
        Step();
        LogManager.Instance.InitLog("ann");
        LogHelper.Info("half \uD83D");
        LogHelper.Info("on");
        Assert.Matches(@"half \uFFFD\n.*: on\n$", Read("ann"));
    }

    [Fact]
    public void What_waits_for_its_first_user_does_not_fill_the_memory()
    {
        Step();
        LogManager log = LogManager.Instance;
        string rubbish = new('x', 100_000);
        for (int i = 0; i < 100; i++)
            LogHelper.Info($"{i} {rubbish}");
        log.InitLog("ann");
        LogHelper.Info("the end");
        string text = Read("ann");
        Assert.InRange(text.Length, 900_000, 1_100_000);
        Assert.Contains("[DEBUG]: 99 x", text);
        Assert.EndsWith("[DEBUG]: the end\n", text);
    }

    [Fact]
    public void Logs_never_fill_the_disk()
    {
        Directory.CreateDirectory(Logs);
        for (int day = 1; day <= 6; day++)
        {
            string old = $"{Logs}/log_2020010{day}_ann.txt";
            File.WriteAllBytes(old, new byte[KxLogWriter.MAX_FILE_SIZE]);
            File.SetLastWriteTimeUtc(old, new DateTime(2020, 1, day, 0, 0, 0, DateTimeKind.Utc));
        }
        Step();
        LogManager.Instance.InitLog("ann");
        string rubbish = new('x', 100_000);
        for (int i = 0; i < 250; i++)
            LogHelper.Info($"{i} {rubbish}");
        FileInfo[] files = new DirectoryInfo(Logs).GetFiles();
        Assert.Equal(4, files.Count(file => file.Name.StartsWith("log_2020", StringComparison.Ordinal)));
        Assert.True(files.Sum(file => file.Length) < KxLogWriter.MAX_OLD_FILES_SIZE + 2.1 * KxLogWriter.MAX_FILE_SIZE);
        string text = Read("ann");
        Assert.StartsWith("(This file was full.", text);
        Assert.Contains("[DEBUG]: 249 x", text);
    }

    [Fact]
    public void A_file_that_cannot_be_written_is_one_error_not_an_endless_one()
    {
        Directory.CreateDirectory(DataFolder);
        File.WriteAllText(Logs, "where the folder should be");
        Step();
        LogManager.Instance.InitLog("ann");
        for (int i = 0; i < 5; i++)
            LogHelper.Info("lost");
        Step(5);
        Assert.Contains("can't be written", Assert.Single(Errors));
    }

    [Theory]
    [InlineData("""{ "verInfo": "a_b_c_d_e" }""", "a_b_c_77_e")]
    [InlineData("""{ "verInfo": "a_b_c_d" }""", "a_b_c_d")]
    public void The_packages_resource_version_joins_the_version_text(string settings, string version)
    {
        WritePackageFile("platform.txt", settings);
        WritePackageFile("Windows/publish.txt", """{ "resVersion" : 77, "broken """);
        Assert.Equal(version, LogManager.Instance.GetPlatFormCfg().GetValue("verInfo"));
    }

    [Theory]
    [InlineData("""{ "verInfo": ["a"], "channelKey": "publish" }""")]
    [InlineData("""{ "appId": 100000000000000000000, "channelKey": "publish" }""")]
    public void A_slip_in_the_platforms_settings_is_one_error_and_the_log_works(string settings)
    {
        WritePackageFile("platform.txt", settings);
        LogManager.Instance.InitLog("ann");
        Assert.Single(Errors);
        LogHelper.Info("hello");
        Assert.EndsWith("[DEBUG]: hello\n", Read("ann"));
    }

    [Fact]
    public void The_list_of_loaded_bundles_is_written_as_a_whole()
    {
        Prefs.Set(Setting.IS_LOG_LOADING_AB, 1);
        LogManager.Instance.InitLog("ann");
        foreach (string path in new[] { "b", "a", "b" })
            GlobalContext.onLoadResourceAB!(path);
        LogManager.Instance.WriteResLog();
        LogManager.Instance.WriteResLog();
        Assert.Equal("b,0\na,0\n\n", Read("resources"));
    }

    [Fact]
    public void Two_marks_of_a_tag_tell_the_time_between_them()
    {
        var lines = new List<string>();
        Log.Received += line => lines.Add(line.Text);
        LogHelper.Check("tag");
        LogHelper.Check("tag");
        Step();
        Assert.Matches("^tag use [0-9]+$", Assert.Single(lines));
    }

    internal static string Read(string user)
    {
        using var file = new FileStream(
            $"{Logs}/log_{DateTime.Now:yyyyMMdd}_{user}.txt", FileMode.Open, FileAccess.Read, FileShare.ReadWrite);
        return new StreamReader(file).ReadToEnd();
    }
}
