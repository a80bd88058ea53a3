/*
 * Checks when the question of the download manager ends and whether the panel msgPanel exists
 * meanwhile. The constructor sets up the loading content and the camera's canvas before
 * GlobalContext.Init runs, so that each test only has to call Ask. The routine that Ask returns
 * then advances with the frames that Step runs, until PressButton clicks the button.
 */
using Engine;
using Kestrun.Game;
using Kestrun.Tests.Util;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Assets;

/// <summary>The question that the player is asked before a download of more than 30 megabytes.</summary>
public sealed class DownloadPromptTests : ClientTest
{
    private const int MEGABYTE = 1048576;
    /// <summary>
    /// This is 31457280 bytes. The limit itself still passes without a question, and the tests add
    /// one megabyte to exceed it.
    /// </summary>
    private const int MAX_SIZE_WITHOUT_QUESTION = 30 * MEGABYTE;

    private readonly LoadingBundle mContent;

    public DownloadPromptTests()
    {
        mContent = new LoadingBundle();
        // The panel appears below the canvas of this camera.
        var camera = new SceneObject("LoadingUICamera", typeof(Camera));
        camera.Transform.SetParent(new SceneObject("Canvas").Transform);
        GlobalContext.Init(ContextType.Start);
    }

    /// <summary>
    /// Searched again at each access, so null means that no panel exists at that moment.
    /// </summary>
    private static SceneObject? Panel => SceneObject.Find("msgPanel");

    [Fact]
    public void A_small_download_starts_without_a_question()
    {
        Routine asking = Ask(MAX_SIZE_WITHOUT_QUESTION);

        // No frame passes after Ask, so the routine has to end within Execute.
        Assert.True(asking.IsDone);
        Assert.Null(Panel);
    }

    [Fact]
    public void A_large_download_waits_until_the_player_agrees()
    {
        Routine asking = Ask(MAX_SIZE_WITHOUT_QUESTION + MEGABYTE);
        Step(3);
        Assert.False(asking.IsDone);
        // The loading bar doesn't show a download meanwhile.
        Assert.False(GlobalContext.progressInfo.autoIncrement);
        string text = Panel!.Transform.Find("msgText")!.GetComponent<Text>()!.Value;
        Assert.EndsWith(new AskForDownload().GetNetworkTips(App.Reachability), text);

        PressButton();

        Assert.True(asking.IsDone);
        Assert.True(GlobalContext.progressInfo.autoIncrement);
        Assert.Null(Panel);
    }

    [Fact]
    public void The_question_appears_again_if_something_else_closes_it()
    {
        Routine asking = Ask(MAX_SIZE_WITHOUT_QUESTION + MEGABYTE);

        // The panel disappears without a click, which must not count as consent.
        EngineObject.Destroy(Panel);
        Step(3);

        Assert.False(asking.IsDone);
        PressButton();
        Assert.True(asking.IsDone);
    }

    public override void Dispose()
    {
        mContent.Dispose();
        base.Dispose();
    }

    private static Routine Ask(long size) => KxCoroutine.Execute(GlobalContext.downloadMgr.AskForDownload(
        size, MessageCode.COMMON_UPDATE_NEWVERSION_PROMPT, MessageCode.COMMON_UPDATE_NOW))!;

    private void PressButton()
    {
        Panel!.Transform.Find("btnPanel/sureBtn")!.GetComponent<Button>()!.OnPointerClick(new PointerEvent());
        // The routine only notices the click in a later frame.
        Step(2);
    }
}
