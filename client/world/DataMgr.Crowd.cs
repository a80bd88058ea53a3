using Engine;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>
/// Which of the other players in view are shown. Whoever comes is while there is room, and who shares the hero's horse always.
/// Every so many frames the places are given anew, to the nearest.
/// </content>
public sealed partial class DataMgr
{
    /// <summary>Whoever is shown already counts as so many metres nearer, at most by half, or he would flicker.</summary>
    private const float SHOWN = 4;
    /// <summary>So much nearer count those whom the hero fights and who are in his team: they come before all others.</summary>
    private const float CLOSE = 1000;
    /// <summary>Seconds from a blow that he exchanges with somebody to the end of their fight.</summary>
    private const double FIGHT = 10;

    /// <summary>Players in view who have no place, as of this frame.</summary>
    private readonly List<EntityData> mInHidePlayerList = [];
    /// <summary>Players who are shown.</summary>
    private readonly List<long> mInViewPlayerList = [];
    private int mMaxPlayer;
    private int mCalcCount = GlobalConstant.MAX_CALC_FRAME;

    public int GetInViewPlayerCount() => mInViewPlayerList.Count;

    public void CalcPlayerInView()
    {
        if (++mCalcCount >= GlobalConstant.MAX_CALC_FRAME)
        {
            mCalcCount = 0;
            VacatePlaces();
        }
        int free = Math.Clamp(mMaxPlayer - mInViewPlayerList.Count, 0, mInHidePlayerList.Count);
        if (free > 0 && free < mInHidePlayerList.Count && heroData is { } hero)
        {
            foreach (EntityData player in mInHidePlayerList)
                player.GetPosData().toHeroDis = Rank(player, hero);
            mInHidePlayerList.Sort(CompareDis);
        }
        for (int i = 0; i < mInHidePlayerList.Count; i++)
        {
            EntityData player = mInHidePlayerList[i];
            player.isInHide = i >= free && !SharesHerosHorse(player);
            if (!player.isInHide)
                mInViewPlayerList.Add(player.id);
        }
    }

    /// <summary>The player sees his own hero there, whatever the limit.</summary>
    private bool SharesHerosHorse(EntityData player) => heroData is { } hero && FindBearer(player) == FindBearer(hero);

    /// <summary>Who rides along is where the rider is, and keeps his place for when he gets off.</summary>
    private EntityData FindBearer(EntityData player) =>
        player.isCarried && GetEntityData(player.coreProp.GetLongProp(PropDefine.driverId)) is { } rider ? rider : player;

    /// <summary>The nearer one comes first.</summary>
    public static int CompareDis(EntityData a, EntityData b) =>
        a.GetPosData().toHeroDis.CompareTo(b.GetPosData().toHeroDis);

    private float Rank(EntityData player, HeroData hero)
    {
        float distance = FindBearer(player).GetPosData().GetDistance(FindBearer(hero).GetPosData());
        if (!player.isInHide)
            distance = Math.Max(distance - SHOWN, distance / 2);
        bool isClose = hero.IsTeamMember(player) || Time.ExactNow - player.foughtHero < FIGHT;
        return isClose ? distance - CLOSE : distance;
    }

    /// <summary>Who is still in view may get his place back.</summary>
    private void VacatePlaces()
    {
        foreach (long id in mInViewPlayerList)
        {
            if (GetEntityData(id) is not { } player)
                continue;
            if (FindBearer(player).isInView)
                mInHidePlayerList.Add(player);
            else
                player.isInHide = true;
        }
        mInViewPlayerList.Clear();
    }

    /// <summary>Who was sent away makes room for another one at once, be it he himself who comes again.</summary>
    private void OnUnregEntity(long id) => mInViewPlayerList.Remove(id);

    private void OnRoleDamage(long hitter, long target, int value, int type, bool isHeros) => NoteFight(hitter, target);
    private void OnRoleDamage(object?[] args) => NoteFight((long)args[0]!, (long)args[1]!);

    private void NoteFight(long hitter, long target)
    {
        long other = mScene.IsHeroAbout(hitter) ? target : mScene.IsHeroAbout(target) ? hitter : 0;
        EntityData? fighter = GetEntityData(other);
        if (fighter is ICompanion companion)
            fighter = GetEntityData(companion.belongID);
        if (fighter is not null)
            fighter.foughtHero = Time.ExactNow;
    }

    /// <summary>How many players are shown at most: the game sets a limit, the player another.</summary>
    private void LimitPlayers()
    {
        GlobalConstant.MAX_PLAYER = ConfigHelper.GetParamConfig()?.GetInt("maxPlayer", -1) ?? -1;
        OnMaxPlayerChange(GlobalContext.performManager.GetSetting(Setting.PLAYER_COUNTS, GlobalConstant.INIT_PLAYER));
    }

    private void OnMaxPlayerChange(long count) => mMaxPlayer = (int)Math.Min(GlobalConstant.MAX_PLAYER, count);
}
