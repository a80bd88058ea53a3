using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>Requests to make a gesture, or to sit down.</summary>
internal static class GestureRequests
{
    private static readonly int mGestureCount =
        Tables.GetAll<StateMotionMapConfig>(ResourceDefine.StateMotionMapCfg).First(row => row.state == "Emoji").motionName!.Length;

    public static void AddTo(RequestTable table) => table.Add("gesture", MakeGesture);

    private static int MakeGesture(Hero hero, SpObject args, SpObject reply)
    {
        int gesture = args["emoji"]?.AsInt() ?? 0;
        // The field "impart" contains whether the hero sits on the ground.
        bool isSitting = (args["impart"]?.AsInt() ?? 0) != 0;
        // A hero that can't be hit is defeated or on its way to another place, and so can't make gestures.
        if (!hero.CanBeHit || gesture < 0 || gesture > mGestureCount)
            return Refusal.NOT_NOW;
        if (gesture != 0 || isSitting)
            hero.Riding.GetOff();
        hero.IdleAction.Set(gesture, isSitting);
        return 0;
    }
}
