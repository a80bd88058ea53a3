using Engine;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>Starts of the game after its newest version has failed twice.</summary>
public sealed class FailedVersionJourney : GameJourney
{
    protected override string CreateWebFolder(string folder) => Package.CreateUpdate(folder, "news.lua");

    /// <summary>
    /// The client can't know whether the version is damaged: a start also counts as failed if the player kills the game. So
    /// it lets the player choose, both online and offline.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void After_two_failed_starts_of_a_version_the_player_can_choose_the_version_of_the_package(bool isOffline)
    {
        ExpectErrors("Checking the MD5");
        StartGame();
        string folder = GlobalContext.appMgr.sdAbPath;
        ulong version = GlobalContext.verMgr.GetServerResVersion();
        Until(() => Prefs.GetText("sd_version") == $"{version}", "the end of the update");
        GlobalContext.Clean();
        Step();
        // The client writes this file when it starts a version. Here, two starts of the new version have failed.
        string packageId = File.ReadAllText(Path.Combine(folder, "package.txt"));
        File.WriteAllText(Path.Combine(folder, "starting.txt"), $"{version} 2 {packageId}");
        GlobalConstant.IS_NETWORK = !isOffline;
        GlobalContext.isTestUpdate = !isOffline;

        // The player chooses the version of the package.
        AnswerQuestionAboutFailedStarts(Key.Escape);
        Assert.False(GlobalContext.verMgr.IsUsingUpdate);

        // The next start asks again. This time, the player chooses the failed version.
        GlobalContext.Clean();
        Step();
        AnswerQuestionAboutFailedStarts(Key.Enter);
        Assert.True(GlobalContext.verMgr.IsUsingUpdate);

        void AnswerQuestionAboutFailedStarts(Key answer)
        {
            Assert.True(Desktop.FirstScene.Open());
            Assert.Contains("twice", WaitForQuestion());
            Press(answer);
            WaitForScene(GlobalConstant.SCENE_LOGIN);
        }
    }
}
