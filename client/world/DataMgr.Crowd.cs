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

    /// <summary>
    /// Players who are in view, but not in the list of shown players. Each frame chooses some of them, as long as the
    /// limit isn't reached.
    /// </summary>
    private readonly List<EntityData> mInHidePlayerList = [];
    /// <summary>The IDs of the players who are shown.</summary>
    private readonly List<long> mInViewPlayerList = [];
    /// <summary>The maximum number of shown players. No player is shown if it is negative.</summary>
    private int mMaxPlayer;
    /// <summary>
    /// The number of frames since all players in view were last chosen again. It starts at the maximum, so that the
    /// first frame of a scene chooses them.
    /// </summary>
    private int mCalcCount = GlobalConstant.MAX_CALC_FRAME;

    public int GetInViewPlayerCount() => mInViewPlayerList.Count;

    /// <summary>Chooses the players who are shown. Called in every frame.</summary>
    public void CalcPlayerInView()
    {
        // Every few frames, all players are chosen again. In between, players are only added.
        mCalcCount++;
        if (mCalcCount >= GlobalConstant.MAX_CALC_FRAME)
        {
            mCalcCount = 0;
            HideOrRequeueShownPlayers();
        }

        // mInHidePlayerList has all players in view who aren't in the list of shown players. This is the number of them who
        // can still be shown.
        int freeSlots = Math.Clamp(mMaxPlayer - mInViewPlayerList.Count, 0, mInHidePlayerList.Count);
        // If not all of them can be shown, the nearest ones come first.
        bool mustChoose = freeSlots > 0 && freeSlots < mInHidePlayerList.Count;
        if (mustChoose && heroData is { } hero)
        {
            foreach (EntityData player in mInHidePlayerList)
                player.GetPosData().toHeroDis = GetPriorityDistance(player, hero);
            mInHidePlayerList.Sort(CompareDis);
        }

        for (int i = 0; i < mInHidePlayerList.Count; i++)
        {
            EntityData player = mInHidePlayerList[i];
            bool isWithinLimit = i < freeSlots;
            player.isInHide = !isWithinLimit && !IsOnHeroMount(player);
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
    private EntityData GetDriverOrSelf(EntityData player)
    {
        if (!player.isCarried)
            return player;
        EntityData? driver = GetEntityData(player.coreProp.GetLongProp(PropDefine.driverId));
        return driver ?? player;
    }

    /// <summary>Compares the distances of two players, so that the nearer one is sorted first.</summary>
    public static int CompareDis(EntityData a, EntityData b) =>
        a.GetPosData().toHeroDis.CompareTo(b.GetPosData().toHeroDis);

    /// <summary>
    /// Returns the distance between a player and the hero, minus the bonuses of the player. Players with the lowest values
    /// are shown.
    /// </summary>
    private float GetPriorityDistance(EntityData player, HeroData hero)
    {
        float distance = GetDriverOrSelf(player).GetPosData().GetDistance(GetDriverOrSelf(hero).GetPosData());
        // The bonus is at most half of the distance, so that a player who comes much nearer is still chosen first.
        if (!player.isInHide)
            distance = Math.Max(distance - SHOWN_BONUS, distance / 2);
        bool hasPriority = hero.IsTeamMember(player) || Time.ExactNow - player.lastHeroFightTime < FIGHT_DURATION;
        return hasPriority ? distance - PRIORITY_BONUS : distance;
    }

    /// <summary>
    /// Clears the list of shown players. Players who are still in view can be chosen again. All others are hidden.
    /// </summary>
    private void HideOrRequeueShownPlayers()
    {
        foreach (long id in mInViewPlayerList)
        {
            if (GetEntityData(id) is not { } player)
                continue;
            // The caller chooses among the players in mInHidePlayerList, and hides only those whom it doesn't choose.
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

    // The first method handles damage that is sent as a 32-bit number, the second one handles 64-bit damage.
    private void OnRoleDamage(long hitter, long target, int value, int type, bool concernsHero) => RecordHeroFight(hitter, target);
    private void OnRoleDamage(object?[] args) => RecordHeroFight((long)args[0]!, (long)args[1]!);

    /// <summary>
    /// Stores the time of a hit between the hero and another fighter. If one of them is a companion, its owner counts
    /// instead.
    /// </summary>
    private void RecordHeroFight(long hitter, long target)
    {
        // IsHeroAbout is true for the hero, and for the hero's pets and bullets.
        long opponent;
        if (mScene.IsHeroAbout(hitter))
            opponent = target;
        else if (mScene.IsHeroAbout(target))
            opponent = hitter;
        else
            return;

        EntityData? fighter = GetEntityData(opponent);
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
