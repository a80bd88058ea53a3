using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>
/// The step of each frame. Who is out of view rests, unless somebody has to know of him all the same. Of the other
/// players only so many are shown, the nearest first.
/// </content>
public sealed partial class DataMgr
{
    /// <summary>Seconds between two looks at where a player who plays alone is.</summary>
    private const double PLACE_PERIOD = 3;

    /// <summary>Players in view who are not shown, as of this frame.</summary>
    private readonly List<EntityData> mInHidePlayerList = [];
    /// <summary>Players who are shown.</summary>
    private readonly List<long> mInViewPlayerList = [];
    private int mMaxPlayer;
    private int mInViewCount;
    private int mCalcCount = GlobalConstant.MAX_CALC_FRAME;
    private double mPlaceDue;
    private Vector3 mKeptPlace;

    public int GetInViewCount() => mInViewCount;
    public int GetInViewPlayerCount() => mInViewPlayerList.Count;

    /// <summary>By index: a handler may bring a figure into a window, which doesn't wait for its turn.</summary>
    public override void OnLoop()
    {
        if (heroData is not { } hero)
            return;
        mInViewCount = 0;
        mInHidePlayerList.Clear();
        for (int i = 0; i < mEntityDatas.Count; i++)
        {
            try
            {
                Step(mEntityDatas.GetAt(i).Value, hero);
            }
            catch (Exception e)
            {
                Report(e);
            }
        }
        try
        {
            CalcPlayerInView();
        }
        catch (Exception e)
        {
            Report(e);
        }
        if (!GlobalConstant.IS_NETWORK && Time.RealNow >= mPlaceDue)
            KeepPlace(hero.coreData.position);
    }

    /// <summary>However the game ends, he goes on near where he was.</summary>
    private void KeepPlace(Vector3 place)
    {
        mPlaceDue = Time.RealNow + PLACE_PERIOD;
        if (place == mKeptPlace)
            return;
        mKeptPlace = place;
        LastPlace.Save(place);
    }

    /// <summary>Decides from time to time anew whom to hide. Where there is room, somebody who comes into view is shown at once.</summary>
    public void CalcPlayerInView()
    {
        if (++mCalcCount >= GlobalConstant.MAX_CALC_FRAME)
        {
            mCalcCount = 0;
            HideSurplus();
        }
        int free = Math.Min(mMaxPlayer - mInViewPlayerList.Count, mInHidePlayerList.Count);
        if (free <= 0)
            return;
        if (free < mInHidePlayerList.Count && heroData is { } hero)
        {
            foreach (EntityData player in mInHidePlayerList)
                player.GetPosData().toHeroDis = player.GetPosData().GetDistance(hero.GetPosData());
            mInHidePlayerList.Sort(CompareDis);
        }
        for (int i = 0; i < free; i++)
        {
            mInHidePlayerList[i].isInHide = false;
            mInViewPlayerList.Add(mInHidePlayerList[i].id);
        }
    }

    /// <summary>The nearer one comes first.</summary>
    public static int CompareDis(EntityData a, EntityData b) =>
        a.GetPosData().toHeroDis.CompareTo(b.GetPosData().toHeroDis);

    private void Step(EntityData data, HeroData hero)
    {
        PosData place = data.GetPosData();
        data.isInView = IsInView(place);
        if (data.isInView)
            mInViewCount++;

        bool isTeam = false;
        switch (data.coreData.etype)
        {
            case EntityType.Player:
                isTeam = hero.IsTeamMember(data);
                if (data.isInView && data.isInHide && !data.isLeaving)
                    mInHidePlayerList.Add(data);
                break;
            case EntityType.Bullet or EntityType.Pet or EntityType.Follow:
                break;
            default:
                data.isInHide = false;
                break;
        }

        bool isAwake = data.isInView || isTeam || data.IsHideState() || data.IsSoulState() || data.IsSingleMode();
        place.aysnState = isAwake;
        if (isAwake)
            data.Loop();
    }

    /// <summary>The others go on.</summary>
    private static void Report(Exception e) =>
        LogHelper.Error($"DataMgr OnLoop() error = {e.Message} StackTrace = {e.StackTrace}");

    /// <summary>Who went out of view makes room. Who was one too many can be chosen again next time.</summary>
    private void HideSurplus()
    {
        int shown = 0;
        while (shown < mInViewPlayerList.Count)
        {
            EntityData? data = GetEntityData(mInViewPlayerList[shown]);
            if (data is { isInView: true } && shown < mMaxPlayer)
            {
                shown++;
                continue;
            }
            if (data is not null)
                data.isInHide = true;
            mInViewPlayerList.RemoveAt(shown);
        }
    }

    /// <summary>Who was sent away makes room for another one at once, be it he himself who comes again.</summary>
    private void OnUnregEntity(long id)
    {
        if (!mEntityDatas.TryGetValue(id, out EntityData? data))
            return;
        data.isLeaving = true;
        mInViewPlayerList.Remove(id);
    }

    /// <summary>How many players are shown at most: the game sets a limit, the player another.</summary>
    private void LimitPlayers()
    {
        GlobalConstant.MAX_PLAYER = ConfigHelper.GetParamConfig()?.GetInt("maxPlayer", -1) ?? -1;
        OnMaxPlayerChange(GlobalContext.performManager.GetSetting(Setting.PLAYER_COUNTS, GlobalConstant.INIT_PLAYER));
    }

    private void OnMaxPlayerChange(long count) => mMaxPlayer = (int)Math.Min(GlobalConstant.MAX_PLAYER, count);
}
