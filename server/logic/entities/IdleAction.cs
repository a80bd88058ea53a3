using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>
/// What a hero does while it is idle: a gesture, or a rest on the ground. Other players see it until the hero does
/// something else.
/// </summary>
internal sealed class IdleAction(Hero hero)
{
    private int mGesture;
    private bool mIsSitting;

    /// <summary>Sets the hero's gesture, and whether the hero sits on the ground.</summary>
    /// <param name="gesture">The number of the gesture, from 1; 0 for none.</param>
    public void Set(int gesture, bool isSitting)
    {
        // Clients only react to changes. To repeat a gesture, first send that it has ended.
        if (gesture != 0 && gesture == mGesture)
            SendState(gesture: 0, isSitting);
        if (gesture != 0 || mGesture != 0 || isSitting != mIsSitting)
            SendState(gesture, isSitting);
        mGesture = gesture;
        mIsSitting = isSitting;
    }

    public void Stop() => Set(gesture: 0, isSitting: false);

    /// <summary>
    /// Adds the current gesture and rest to the hero's attributes, for players who have just come into view.
    /// </summary>
    public void AddAttributes(SpObject attributes) => AddAttributes(attributes, mGesture, mIsSitting);

    /// <summary>Shows a change to other players. The hero's own client shows it by itself.</summary>
    private void SendState(int gesture, bool isSitting) =>
        hero.Place?.SendToOtherViewers(hero, AOIType.EntityInfoChanged, record =>
        {
            SpObject attributes = ProtoHelper.GetObj();
            AddAttributes(attributes, gesture, isSitting);
            record.Insert("extraAttr", attributes);
        });

    private static void AddAttributes(SpObject attributes, int gesture, bool isSitting)
    {
        // The protocol calls a rest on the ground "impart".
        attributes.Insert("impart", isSitting ? 1 : 0);
        attributes.Insert("emoji", gesture);
    }
}
