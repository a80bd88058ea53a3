using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>The step of each frame. Who is out of view rests, unless somebody has to know of him all the same.</content>
public sealed partial class DataMgr
{
    /// <summary>Seconds between two looks at where a player who plays alone is.</summary>
    private const double PLACE_PERIOD = 3;

    private int mInViewCount;
    private double mPlaceDue;
    private Vector3 mKeptPlace;

    public int GetInViewCount() => mInViewCount;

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
                if (data.isInHide && !data.isLeaving && FindBearer(data).isInView)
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
}
