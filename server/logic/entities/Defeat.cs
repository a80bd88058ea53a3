using System.Numerics;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>
/// The state of a hero after a defeat. After a moment, the hero walks around as a ghost that only its own player sees,
/// while other players see its body where it fell. The defeat ends when the hero gets up at the shrine, or when a
/// friend helps it up.
/// </summary>
internal sealed class Defeat(Hero hero)
{
    /// <summary>Seconds from the defeat until the hero becomes a ghost.</summary>
    private static readonly float mGhostDelay = Tables.Parameters.GetFloat("shadeWait");
    /// <summary>Seconds from the defeat until the hero can get up at the shrine.</summary>
    private static readonly float mShrineDelay = Tables.Parameters.GetFloat("shrineWait");
    /// <summary>The part of its full health that a hero has after a friend has helped it up.</summary>
    private static readonly float mHelpedHealth = Tables.Parameters.GetFloat("helpedLife");
    /// <summary>Seconds for which a hero can't be attacked after a friend has helped it up.</summary>
    private static readonly float mHelpedSafeTime = Tables.Parameters.GetFloat("helpedPeace");

    private double mDefeatTime;
    private double mSafeUntil = double.NegativeInfinity;

    /// <summary>
    /// The position at which other players see the body while the hero is a ghost; null if the hero isn't a ghost.
    /// </summary>
    public Vector3? BodyPosition { get; private set; }

    public bool IsGhost => BodyPosition is not null;

    /// <summary>True if the hero is defeated, whether it still lies on the ground or is already a ghost.</summary>
    public bool IsDefeated => hero.Place is not null && (hero.IsDead || IsGhost);

    /// <summary>True if a friend has helped the hero up a moment ago, so that it can't be attacked yet.</summary>
    public bool IsSafe => hero.World.Schedule.Now < mSafeUntil;

    /// <summary>Starts the defeat. Must be called when the hero has lost all its health.</summary>
    public void Start()
    {
        double defeatTime = hero.World.Schedule.Now;
        mDefeatTime = defeatTime;
        hero.World.Schedule.RunAfter(mGhostDelay, () =>
        {
            // The hero may have got up in the meantime, and may even have been defeated again.
            bool isSameDefeat = hero.IsDead && mDefeatTime == defeatTime;
            if (!isSameDefeat)
                return;
            // The ghost needs some health, because a hero without health can't walk. Attacks don't affect a ghost.
            BodyPosition = hero.Position;
            hero.Data.coreProp.SetProp(PropDefine.isSoul, 1);
            hero.Health = 1;
            SpObject attributes = ProtoHelper.GetObj();
            attributes.Insert("isSoul", 1);
            attributes.Insert("hp", hero.Health);
            hero.SendToPlayer(AOIType.EntityInfoChanged, record => record.Insert("extraAttr", attributes));
        });
    }

    /// <summary>Lets the hero get up at the shrine, with all its health.</summary>
    /// <returns>False if the hero isn't defeated, or hasn't waited long enough.</returns>
    public bool TryGetUp()
    {
        if (hero.World.Schedule.Now - mDefeatTime < mShrineDelay)
            return false;
        if (!TryRespawn())
            return false;
        SendRespawn();
        return true;
    }

    /// <summary>
    /// Lets another hero bend down to the body and help this hero up. This hero then has a part of its full health.
    /// </summary>
    public void StartHelpFrom(Hero helper)
    {
        Place place = helper.Place!;
        helper.TurnTo(hero.VisiblePosition);
        helper.IdleAction.Stop();
        helper.Riding.GetOff();
        BendMotion.Start(helper, isPossible =>
        {
            // During the helper's motion, another one may have helped the hero up, or the hero may have got up at the
            // shrine.
            if (isPossible && hero.Place == place && IsDefeated)
                GetUpWithHelp(helper);
        });
    }

    /// <summary>
    /// Ends the defeat, and moves the hero to the shrine with all its health. This also happens when the hero leaves the
    /// place or the game, so that it isn't defeated in the next place.
    /// </summary>
    /// <returns>False if the hero isn't defeated.</returns>
    public bool TryRespawn()
    {
        if (!IsDefeated)
            return false;
        BodyPosition = null;
        hero.Data.coreProp.SetProp(PropDefine.isSoul, 0);
        hero.Heal();
        hero.Position = hero.Place!.ShrinePosition;
        return true;
    }

    private void GetUpWithHelp(Hero helper)
    {
        Vector3 body = hero.VisiblePosition;
        // This call moves the hero to the shrine, so put it back to where it was defeated.
        TryRespawn();
        hero.Position = body;
        mSafeUntil = hero.World.Schedule.Now + mHelpedSafeTime;
        SendRespawn();
        // Clients assume that a hero that has got up has all its health, so send the real value afterwards.
        hero.Health = (int)(mHelpedHealth * hero.MaxHealth);
        hero.SendHealth();
        RecentFriends.MakeFriends(hero, helper);
        hero.Place!.SendToViewers(hero, ScriptEvent.HelpedUp, record =>
        {
            record.Insert("eid", hero.Id);
            record.Insert("friend", helper.Id);
        });
    }

    private void SendRespawn()
    {
        hero.Movement.OnMovedByServer();
        hero.Place!.SendToViewers(hero, AOIType.TransmitPosition, record => record.InsertVector("pos", hero.Position));
        hero.Place.SendToViewers(hero, AOIType.EntityRevive, _ => { });
    }
}
