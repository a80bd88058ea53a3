/*
 * Plays the client's start against a central server that refuses requests or sends unusable or
 * outdated information, and checks what the player is shown. Each test prepares Web before it
 * opens the first scene, so that the start already meets the trouble. It then lets frames pass
 * until a scene object or the global state shows the outcome.
 */
using System.Numerics;
using Engine;
using Kestrun.Server;
using Xunit;

namespace Kestrun.Journeys;

public sealed class TroubleJourney : GameJourney
{
    [Fact]
    public void A_central_server_that_fails_is_asked_again_when_the_player_says_so()
    {
        Web.Faults.Add(new WebFault(WebTrouble.Refuse, "static/md5", 4));
        Assert.True(Desktop.FirstScene.Open());
        for (int i = 0; i < 2; i++)
        {
            SceneObject? button = null;
            Until(() => (button = SceneObject.Find("sureBtn")) != null, "the question");
            Step(2);
            Click((RectTransform)button!.Transform);
            // The variable isn't assigned again here: the comparison becomes true once the clicked
            // object is destroyed.
            Until(() => button == null, "the end of the question");
        }
        UntilScene(GlobalConstant.SCENE_LOGIN);
    }

    [Theory]
    [InlineData("not json")]
    [InlineData("[1]")]
    [InlineData("""{ "cdn": "" }""")]
    public void Server_information_that_cant_be_used_is_said_on_the_screen(string text)
    {
        Web.Central = text;
        Assert.True(Desktop.FirstScene.Open());
        Until(() => SceneObject.Find("txt_tips").OrNull() is { } tips &&
            tips.GetComponent<Text>()!.Value.Contains("Error: "), "the error");
        // Some of these are logged too.
        _ = Errors;
    }

    [Fact]
    public void An_application_that_is_too_old_stays_said_when_the_server_list_comes_in()
    {
        Web.Central = $$"""{ "cdn": "{{Web.Address}}", "version": 99 }""";
        Assert.True(Desktop.FirstScene.Open());
        Until(() => GlobalContext.appMgr.OrNull()?.isGetServerListSuccess == true &&
            GlobalContext.chainNodeMgr.activeNodes.Contains("DownLoadApp"), "the server list");
        // Ten more frames give later steps of the start the chance to overwrite the message.
        Step(10);
        Assert.Equal(GlobalContext.langManager.GetText(MessageCode.UPDATE_NEWVERSION), GlobalContext.progressInfo.error);
        // The list's checksum isn't known.
        _ = Errors;
    }

    [Fact]
    public void Nobody_logs_in_before_both_the_server_list_and_the_notice_are_there()
    {
        Web.Faults.Add(new WebFault(WebTrouble.Refuse, "static/notice"));
        Assert.True(Desktop.FirstScene.Open());
        Until(() => Errors.Contains("get serverList error!!!!"), "the scripts, which have started");
        Step(10);
        // The node is still active, so the start hasn't gone on to the login.
        Assert.Contains("InitLua", GlobalContext.chainNodeMgr.activeNodes);
        Assert.Contains("publish.json", GlobalContext.progressInfo.error);
    }

    private void Click(RectTransform element)
    {
        Span<Vector3> corners = stackalloc Vector3[4];
        element.GetWorldCorners(corners);
        // Corners 0 and 2 are diagonal: (0, 0) and (100, 40) give (50, 20). The result serves as a
        // mouse position, so the element's world units must be screen pixels.
        Vector3 middle = (corners[0] + corners[2]) / 2;
        Input.Simulate.Mouse(new Vector2(middle.X, middle.Y));
        Input.Simulate.Button(0, true);
        Step(2);
        Input.Simulate.Button(0, false);
        Step(2);
    }
}
