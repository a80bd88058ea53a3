using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>What heroes tell one another without words.</summary>
internal static class GestureRequests
{
    private static readonly int mGestures =
        Tables.All<StateMotionMapConfig>(ResourceDefine.StateMotionMapCfg).First(row => row.state == "Emoji").motionName!.Length;

    public static void AddTo(RequestTable table) => table.Add("gesture", Begin);

    private static int Begin(Hero hero, SpObject args, SpObject reply)
    {
        int gesture = args["emoji"]?.AsInt() ?? 0, rest = args["impart"]?.AsInt() ?? 0;
        if (!hero.IsTarget || gesture < 0 || gesture > mGestures)
            return Refusal.NOT_NOW;
        if (gesture != 0 || rest != 0)
            hero.Saddle.GetOff();
        hero.Pastime.Begin(gesture, rest != 0);
        return 0;
    }
}
