using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>
/// What a hero does while he has nothing else to do: a gesture, or a rest on the ground. Others see it until he does
/// something else.
/// </summary>
internal sealed class Pastime(Hero hero)
{
    private int mGesture;
    private bool mIsSitting;

    /// <param name="gesture">Which of the motions that a table has for gestures, the first being 1; 0 for none.</param>
    public void Begin(int gesture, bool isSitting)
    {
        // Whoever waves again does so anew, and only changes are noticed.
        if (gesture != 0 && gesture == mGesture)
            Tell(0, isSitting);
        if (gesture != 0 || mGesture != 0 || isSitting != mIsSitting)
            Tell(gesture, isSitting);
        (mGesture, mIsSitting) = (gesture, isSitting);
    }

    public void End() => Begin(0, false);

    /// <summary>For those who see him only now.</summary>
    public void Describe(SpObject attributes) => Describe(attributes, mGesture, mIsSitting);

    /// <summary>His own client knows.</summary>
    private void Tell(int gesture, bool isSitting) =>
        hero.Place?.TellOthers(hero, AOIType.EntityInfoChanged, record =>
        {
            SpObject attributes = ProtoHelper.GetObj();
            Describe(attributes, gesture, isSitting);
            record.Insert("extraAttr", attributes);
        });

    private static void Describe(SpObject attributes, int gesture, bool isSitting)
    {
        attributes.Insert("impart", isSitting ? 1 : 0);
        attributes.Insert("emoji", gesture);
    }
}
