using Engine;
using Kestrun.Game;
using Kestrun.Tests.Util;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Assets;

public sealed class DownloadPromptTests : ClientTest
{
    private const int MEGABYTE = 1048576;

    [Fact]
    public void Only_a_large_update_asks_first_and_asks_again_when_the_question_is_gone()
    {
        using var content = new LoadingBundle();
        var camera = new SceneObject("LoadingUICamera", typeof(Camera));
        camera.Transform.SetParent(new SceneObject("Canvas").Transform);
        GlobalContext.Init(ContextType.Start);
        Assert.True(Ask(30 * MEGABYTE).IsDone);

        Routine asking = Ask(31 * MEGABYTE);
        EngineObject.Destroy(SceneObject.Find("msgPanel"));
        Step(3);
        Assert.False(asking.IsDone);
        Assert.False(GlobalContext.progressInfo.autoIncrement);
        Transform panel = SceneObject.Find("msgPanel")!.Transform;
        Assert.EndsWith(
            new AskForDownload().GetNetworkTips(App.Reachability), panel.Find("msgText")!.GetComponent<Text>()!.Value);
        panel.Find("btnPanel/sureBtn")!.GetComponent<Button>()!.OnPointerClick(new PointerEvent());
        Step(2);
        Assert.True(asking.IsDone && GlobalContext.progressInfo.autoIncrement);
        Assert.Null(SceneObject.Find("msgPanel"));
    }

    private static Routine Ask(long size) => KxCoroutine.Execute(GlobalContext.downloadMgr.AskForDownload(
        size, MessageCode.COMMON_UPDATE_NEWVERSION_PROMPT, MessageCode.COMMON_UPDATE_NOW))!;
}
