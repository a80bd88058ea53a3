using System.Numerics;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>
/// What follows when a hero has fallen: he walks as a shade, which only he himself sees, and for others lies where he fell until he
/// gets up at the shrine, or a friend helps him up.
/// </summary>
internal sealed class Defeat(Hero hero)
{
    /// <summary>Seconds until he rises as a shade, and until he can get up at the shrine.</summary>
    private static readonly float mShadeWait = Tables.Parameters.GetFloat("shadeWait");
    private static readonly float mShrineWait = Tables.Parameters.GetFloat("shrineWait");
    /// <summary>Part of his life with which a friend gets him up, and seconds for which nobody strikes him after that.</summary>
    private static readonly float mHelpedLife = Tables.Parameters.GetFloat("helpedLife");
    private static readonly float mHelpedPeace = Tables.Parameters.GetFloat("helpedPeace");

    private double mFell;
    private double mSpared = double.NegativeInfinity;

    /// <summary>Where others see him lie while he walks as a shade; null while he doesn't.</summary>
    public Vector3? Body { get; private set; }

    public bool IsShade => Body is not null;

    /// <summary>He lies there, also while he walks as a shade.</summary>
    public bool IsFallen => hero.Place is not null && (hero.IsDead || IsShade);

    /// <summary>He has just been helped up, and can't be struck yet.</summary>
    public bool IsSpared => hero.World.Schedule.Now < mSpared;

    /// <summary>He falls.</summary>
    public void Begin()
    {
        double fell = mFell = hero.World.Schedule.Now;
        hero.World.Schedule.After(mShadeWait, () =>
        {
            if (!hero.IsDead || mFell != fell)
                return;
            // Who has some life can walk, and nothing hurts a shade.
            Body = hero.Position;
            hero.Data.coreProp.SetProp(PropDefine.isSoul, 1);
            hero.Life = 1;
            SpObject shade = ProtoHelper.GetObj();
            shade.Insert("isSoul", 1);
            shade.Insert("hp", hero.Life);
            hero.Tell(AOIType.EntityInfoChanged, record => record.Insert("extraAttr", shade));
        });
    }

    /// <summary>He is well again at the shrine.</summary>
    /// <returns>False while he lives, or hasn't lain long enough.</returns>
    public bool GetUp()
    {
        if (hero.World.Schedule.Now - mFell < mShrineWait || !TryRise())
            return false;
        TellOfRising();
        return true;
    }

    /// <summary>A friend bends down to him where he lies, and gets him up with part of his life.</summary>
    public void HelpUp(Hero friend)
    {
        Place place = friend.Place!;
        friend.Face(hero.Seen);
        friend.Pastime.End();
        friend.Saddle.GetOff();
        Bending.Begin(friend, can =>
        {
            // Another one may have been quicker, or he himself.
            if (can && hero.Place == place && IsFallen)
                RiseBy(friend);
        });
    }

    /// <summary>Whoever leaves a place defeated, or loses his connection there, gets up by that: none of it goes with him.</summary>
    /// <returns>False while he lives.</returns>
    public bool TryRise()
    {
        if (!IsFallen)
            return false;
        Body = null;
        hero.Data.coreProp.SetProp(PropDefine.isSoul, 0);
        hero.Heal();
        hero.Position = hero.Place!.Shrine;
        return true;
    }

    private void RiseBy(Hero friend)
    {
        Vector3 body = hero.Seen;
        TryRise();
        hero.Position = body;
        mSpared = hero.World.Schedule.Now + mHelpedPeace;
        TellOfRising();
        // Clients take who has got up for well.
        hero.Life = (int)(mHelpedLife * hero.MostLife);
        hero.TellLife();
        Company.Meet(hero, friend);
        hero.Place!.Tell(hero, ScriptEvent.HelpedUp, record =>
        {
            record.Insert("eid", hero.Id);
            record.Insert("friend", friend.Id);
        });
    }

    private void TellOfRising()
    {
        hero.Steps.BeginAnew();
        hero.Place!.Tell(hero, AOIType.TransmitPosition, record => record.InsertVector("pos", hero.Position));
        hero.Place.Tell(hero, AOIType.EntityRevive, _ => { });
    }
}
