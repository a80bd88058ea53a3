using Engine;
using Kestrun.Test;

namespace Kestrun.Tests.Diagnostics;

/// <summary>Tests the results files of test cases.</summary>
public sealed class BaseCaseTests : ClientTest
{
    private readonly EmptyCase mCase = new();

    private static string LogFolder => Path.Combine(App.PersistentPath, "Logs");

    [Fact]
    public void All_results_of_a_case_are_in_one_file()
    {
        mCase.WriteFile("speed.txt", "first");
        mCase.WriteFile("other.txt", "second");
        mCase.DestoryFile();

        string file = Assert.Single(Directory.GetFiles(LogFolder));
        Assert.Matches("^[0-9]{12}_speed.txt$", Path.GetFileName(file));
        Assert.Equal(["first", "second"], File.ReadAllLines(file));
    }

    [Fact]
    public void A_full_disk_causes_one_error_and_does_not_stop_the_case()
    {
        // The system's file /dev/full behaves like a file on a full disk. The case puts its log folder and the time before each
        // file name. So this name begins with a slash, which makes the time a folder, and leads from there to /dev/full.
        string fullDisk = "/" + Path.GetRelativePath(Path.Combine(LogFolder, "time"), "/dev/full");

        mCase.WriteFile(fullDisk, "lost");

        Assert.Single(Errors);
        mCase.DestoryFile();
    }

    private sealed class EmptyCase : BaseCase
    {
        public override void Enter(string[] param) { }
        public override void Exit() { }
        public override void Update() { }
        public override bool CanQuit() => true;
    }
}
