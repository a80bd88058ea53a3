using Engine;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>
/// Limits how many other players are shown. A player who comes into view is shown as long as the limit isn't reached.
/// Every few frames, the nearest players are chosen again. Players on the hero's mount are always shown.
/// </content>
public sealed partial class DataMgr
{
    /// <summary>
    /// Metres that are subtracted from the distance of a player who is already shown, but at most half of the distance.
    /// Without this bonus, players at the limit would flicker.
    /// </summary>
    private const float SHOWN_BONUS = 4;
    /// <summary>
    /// Metres that are subtracted from the distance of the hero's team members and of players who fight the hero. The
    /// value is so large that these players are always chosen first.
    /// </summary>
    private const float PRIORITY_BONUS = 1000;
    /// <summary>A fight between the hero and another player ends this many seconds after their last hit.</summary>
    private const double FIGHT_DURATION = 10;

    /// <summary>The players in view from whom this frame chooses the ones to show.</summary>
    private readonly List<EntityData> mInHidePlayerList = [];
    /// <summary>The IDs of the players who are shown.</summary>
    private readonly List<long> mInViewPlayerList = [];
    private int mMaxPlayer;
    private int mCalcCount = GlobalConstant.MAX_CALC_FRAME;

    public int GetInViewPlayerCount() => mInViewPlayerList.Count;

    public void CalcPlayerInView()
    {
        if (++mCalcCount >= GlobalConstant.MAX_CALC_FRAME)
        {
            mCalcCount = 0;
            ResetShownPlayers();
        }
        int free = Math.Clamp(mMaxPlayer - mInViewPlayerList.Count, 0, mInHidePlayerList.Count);
        if (free > 0 && free < mInHidePlayerList.Count && heroData is { } hero)
        {
            foreach (EntityData player in mInHidePlayerList)
                player.GetPosData().toHeroDis = GetPriorityDistance(player, hero);
            mInHidePlayerList.Sort(CompareDis);
        }
        for (int i = 0; i < mInHidePlayerList.Count; i++)
        {
            EntityData player = mInHidePlayerList[i];
            player.isInHide = i >= free && !IsOnHeroMount(player);
            if (!player.isInHide)
                mInViewPlayerList.Add(player.id);
        }
    }

    /// <summary>Returns whether a player sits on the hero's mount. These players are shown even beyond the limit.</summary>
    private bool IsOnHeroMount(EntityData player) => heroData is { } hero && GetDriverOrSelf(player) == GetDriverOrSelf(hero);

    /// <summary>
    /// Returns the driver of a passenger, or the player itself if it isn't a passenger. A passenger is in view whenever
    /// its driver is.
    /// </summary>
    private EntityData GetDriverOrSelf(EntityData player) =>
        player.isCarried && GetEntityData(player.coreProp.GetLongProp(PropDefine.driverId)) is { } rider ? rider : player;

    /// <summary>Compares the distances of two players, so that the nearer one is sorted first.</summary>
    public static int CompareDis(EntityData a, EntityData b) =>
        a.GetPosData().toHeroDis.CompareTo(b.GetPosData().toHeroDis);

    private float GetPriorityDistance(EntityData player, HeroData hero)
    {
        float distance = GetDriverOrSelf(player).GetPosData().GetDistance(GetDriverOrSelf(hero).GetPosData());
        if (!player.isInHide)
            distance = Math.Max(distance - SHOWN_BONUS, distance / 2);
        bool isClose = hero.IsTeamMember(player) || Time.ExactNow - player.lastHeroFightTime < FIGHT_DURATION;
        return isClose ? distance - PRIORITY_BONUS : distance;
    }

    /// <summary>
    /// Clears the list of shown players. Players who are still in view can be chosen again. All others are hidden.
    /// </summary>
    private void ResetShownPlayers()
    {
        foreach (long id in mInViewPlayerList)
        {
            if (GetEntityData(id) is not { } player)
                continue;
            if (GetDriverOrSelf(player).isInView)
                mInHidePlayerList.Add(player);
            else
                player.isInHide = true;
        }
        mInViewPlayerList.Clear();
    }

    /// <summary>
    /// Removes an entity from the list of shown players when it is removed from the scene, so that another player can
    /// be shown instead.
    /// </summary>
    private void OnUnregEntity(long id) => mInViewPlayerList.Remove(id);

    private void OnRoleDamage(long hitter, long target, int value, int type, bool concernsHero) => RecordHeroFight(hitter, target);
    private void OnRoleDamage(object?[] args) => RecordHeroFight((long)args[0]!, (long)args[1]!);

    private void RecordHeroFight(long hitter, long target)
    {
        long other = mScene.IsHeroAbout(hitter) ? target : mScene.IsHeroAbout(target) ? hitter : 0;
        EntityData? fighter = GetEntityData(other);
        if (fighter is ICompanion companion)
            fighter = GetEntityData(companion.belongID);
        if (fighter is not null)
            fighter.lastHeroFightTime = Time.ExactNow;
    }

    /// <summary>
    /// Sets the maximum number of shown players: the limit of the game or the limit in the player's settings, whichever
    /// is lower.
    /// </summary>
    private void UpdatePlayerLimit()
    {
        GlobalConstant.MAX_PLAYER = ConfigHelper.GetParamConfig()?.GetInt("maxPlayer", -1) ?? -1;
        OnMaxPlayerChange(GlobalContext.performManager.GetSetting(Setting.PLAYER_COUNTS, GlobalConstant.INIT_PLAYER));
    }

    private void OnMaxPlayerChange(long count) => mMaxPlayer = (int)Math.Min(GlobalConstant.MAX_PLAYER, count);
}
