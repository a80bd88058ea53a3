using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>
/// Updates the data of all entities in each frame. For entities out of view, this is limited to team members, hidden
/// entities, souls of dead players, and entities that the client simulates.
/// </content>
public sealed partial class DataMgr
{
    /// <summary>Seconds between two saves of the hero's position in offline play.</summary>
    private const double SAVE_PERIOD = 3;

    private int mInViewCount;
    private double mNextSaveTime;
    private Vector3 mSavedPosition;

    public int GetInViewCount() => mInViewCount;

    /// <summary>
    /// Updates the data of all entities. Loops by index, because a handler may register another entity meanwhile.
    /// </summary>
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
                UpdateEntity(mEntityDatas.GetAt(i).Value, hero);
            }
            catch (Exception e)
            {
                LogError(e);
            }
        }
        try
        {
            CalcPlayerInView();
        }
        catch (Exception e)
        {
            LogError(e);
        }
        if (!GlobalConstant.IS_NETWORK && Time.RealNow >= mNextSaveTime)
            SavePosition(hero.coreData.position);
    }

    /// <summary>Saves the position regularly, so that the next game starts near it even after a crash.</summary>
    private void SavePosition(Vector3 position)
    {
        mNextSaveTime = Time.RealNow + SAVE_PERIOD;
        if (position == mSavedPosition)
            return;
        mSavedPosition = position;
        LastPosition.Save(position);
    }

    private void UpdateEntity(EntityData data, HeroData hero)
    {
        PosData position = data.GetPosData();
        data.isInView = IsInView(position);
        if (data.isInView)
            mInViewCount++;

        bool isTeamMember = false;
        switch (data.coreData.etype)
        {
            case EntityType.Player:
                isTeamMember = hero.IsTeamMember(data);
                // CalcPlayerInView decides which of these players are shown.
                if (data.isInHide && !data.isLeaving && GetDriverOrSelf(data).isInView)
                    mInHidePlayerList.Add(data);
                break;
            case EntityType.Bullet or EntityType.Pet or EntityType.Follow:
                // These entities decide themselves whether they are shown.
                break;
            default:
                data.isInHide = false;
                break;
        }

        // Most hidden entities and souls count as out of view even if they are near. The client itself simulates entities in
        // single mode.
        bool mustUpdate = data.isInView || isTeamMember || data.IsHideState() || data.IsSoulState() || data.IsSingleMode();
        // While this is false, the position doesn't call its handlers.
        position.aysnState = mustUpdate;
        if (mustUpdate)
            data.Loop();
    }

    /// <summary>
    /// Logs an exception instead of throwing it, so that a faulty entity doesn't stop the update of the others.
    /// </summary>
    private static void LogError(Exception e) =>
        LogHelper.Error($"DataMgr OnLoop() error = {e.Message} StackTrace = {e.StackTrace}");
}
