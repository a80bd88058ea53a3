/*
 * Starts the game twice against a web folder that holds an update with "news.lua". During the
 * first start a callback gathers the texts and the values of the bar, and afterwards the test
 * checks them along with the paths asked for. The second start follows a clean-up and has to find
 * the script without asking for resources again.
 */
using Engine;

namespace Kestrun.Journeys;

public sealed class UpdateJourney : GameJourney
{
    protected override HostOptions Options => base.Options with { Window = true, Title = nameof(UpdateJourney) };

    protected override string MakeWebFolder(string folder) => Package.MakeUpdate(folder, "news.lua");

    [WindowFact]
    public void The_first_start_brings_what_is_new_with_a_bar_and_the_second_finds_it()
    {
        Web.Faults.Add(new Server.WebFault(Server.WebTrouble.Slow, "lua.assets"));
        var texts = new HashSet<string>();
        var filled = new List<float>();
        Start(() =>
        {
            if (SceneObject.Find("txt_tips").OrNull() is { } tips)
                texts.Add(tips.GetComponent<Text>()!.Value);
            if (SceneObject.FindComponent<Slider>().OrNull() is { } bar)
                filled.Add(bar.Value);
        });
        Assert.Contains(texts, text => text.Contains("K/s"));
        // The sorted values equal the gathered ones only if the bar never went back.
        Assert.Equal(filled.Order(), filled);
        Assert.Contains("news", GlobalContext.resMgr.luaCaches.Keys);
        Assert.Contains(Web.Asked, path => path.EndsWith("lua.assets", StringComparison.Ordinal));
        Until(() => GlobalContext.verMgr.GetMissingABsCount() == 0, "what may come while playing");

        // Skip(asked) below leaves just the requests of the second start.
        int asked = Web.Asked.Count;
        GlobalContext.Clean();
        Step();
        Start();
        Assert.Contains("news", GlobalContext.resMgr.luaCaches.Keys);
        Assert.DoesNotContain(Web.Asked.Skip(asked), path => path.Contains("/Resources/"));
    }
}
