using Engine;
using Kestrun.Test;

namespace Kestrun.Tests.Diagnostics;

/// <summary>What a case writes down of its results.</summary>
public sealed class BaseCaseTests : ClientTest
{
    private readonly NothingCase mCase = new();

    private static string Logs => Path.Combine(App.PersistentPath, "Logs");

    [Fact]
    public void All_results_of_a_run_stand_in_one_file()
    {
        mCase.WriteFile("speed.txt", "first");
        mCase.WriteFile("other.txt", "second");
        string file = Assert.Single(Directory.GetFiles(Logs));
        Assert.Matches("^[0-9]{12}_speed.txt$", Path.GetFileName(file));
        mCase.DestoryFile();
        Assert.Equal(["first", "second"], File.ReadAllLines(file));
    }

    /// <summary>The case itself goes on, and ends as it should.</summary>
    [Fact]
    public void A_full_disk_costs_lines_and_nothing_else()
    {
        mCase.WriteFile("/" + Path.GetRelativePath(Path.Combine(Logs, "speed.txt"), "/dev/full"), "lost");
        Assert.Single(Errors);
        mCase.DestoryFile();
    }

    private sealed class NothingCase : BaseCase
    {
        public override void Enter(string[] param) { }
        public override void Exit() { }
        public override void Update() { }
        public override bool CanQuit() => true;
    }
}
