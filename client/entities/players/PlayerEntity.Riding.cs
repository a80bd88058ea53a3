using System.Globalization;
using Kestrun.Config;
using Kestrun.Data;
using Newtonsoft.Json;

namespace Kestrun.Entity;

/// <content>His mount, and those who share it.</content>
public partial class PlayerEntity
{
    private const int RIDING = 1;
    private const int FIRST_PASSENGER = 2;

    private ModelConfig? mRideModelConfig;
    /// <summary>He is to ride, and can't for now.</summary>
    private bool mMountsLater;
    /// <summary>He is about to ride along, and still seen on his feet.</summary>
    private bool mIsGettingOn;
    /// <summary>What those wear who ride along, by their seats.</summary>
    private readonly Dictionary<int, Wardrobe> mGuests = [];

    /// <summary>He sits on another player's mount, who shows him there.</summary>
    public bool IsPassenger => mPlayerData.coreProp.GetLongProp(PropDefine.driverId) != 0 &&
        mPlayerData.coreProp.GetIntProp(PropDefine.passengerId, false) >= FIRST_PASSENGER;

    /// <summary>Who sits, is busy, a soul or a beast rides as soon as that is over.</summary>
    private bool CanRide => mPlayerData.coreProp.GetIntProp(PropDefine.impart, true) == 0 && !IsAboutToAct && !IsBusy(GetCurState()) &&
        !IsTransformed && !mPlayerData.IsSoulState();

    protected void UpdateRide() => OnRideChange(mPlayerData.coreProp.GetProp(PropDefine.rideId)!);

    private void RideAtLast()
    {
        if (mMountsLater && CanRide)
            UpdateRide();
    }

    private void OnRideChange(KxData data)
    {
        if (data is not PropBaseData ride)
            return;
        bool isRiding = ride.GetIntTotal() == RIDING;
        if (isRiding && mPlayerData.isLeftOut)
            return;
        mMountsLater = isRiding && !CanRide;
        if (mMountsLater)
        {
            UnRide();
            return;
        }
        if (!isRiding)
            UnRide();
        // Who puts on a hat doesn't get off for it.
        else if (!mPlayerData.isRide || mRideModelConfig?.modelId != mPlayerData.outlook.rideModelId)
            Ride();
        OnUpdateMoreMount();
    }

    public virtual bool Ride()
    {
        UnRide();
        int model = mPlayerData.outlook.rideModelId;
        if (IsTransformed || mPlayerData.IsSoulState() || model <= 0)
            return false;
        mRideModelConfig = GetModelConfig(model);
        if (mRideModelConfig is not { } mount)
        {
            LogHelper.Error($"PlayerEntity:Ride() can't find config modelID = {model}");
            return false;
        }
        Wardrobe.Ride(mPlayerModel, mount, mAnimation, mPlayerData.coreData.prof);
        mExtraNamePos = mount.lifePos;
        mPlayerData.isRide = true;
        return true;
    }

    /// <returns>False when he is on foot already.</returns>
    public virtual bool UnRide()
    {
        if (!mPlayerData.isRide)
            return false;
        Wardrobe.Dismount(mPlayerModel, mAnimation);
        mExtraNamePos = default;
        PlayStateMotion(GetCurState());
        mPlayerData.isRide = false;
        return true;
    }

    private void OnRideLoadComplete(long value) => PlayMountMotion();

    /// <summary>Nobody gets into a saddle in the middle of this, or stays in it.</summary>
    private static bool IsBusy(int state) => state is State.SKILL or State.SPRINT or State.FLOAT or State.FLY or
        State.FLOORDOWN or State.CLIMBUP or State.DIE or State.STUN or State.FROZEN or State.JUMP;

    /// <summary>On a mount he stands or runs, and does nothing else: what he was about would hold him there.</summary>
    private void PlayMountMotion()
    {
        if (!IsStateOn(State.STAND) && !IsStateOn(State.RUN))
        {
            EndPastime();
            SetCurState(State.STAND);
        }
        // Whatever he has of his own for a state, he does on foot.
        if (mStateMotion is not [var usual, ..])
            return;
        mAnimation.AppendMixMotion("mount_" + usual);
        PlayMotion("ride_" + usual, false);
    }

    /// <summary>Light blows don't throw him off.</summary>
    protected override void OnBehit(KxData data)
    {
        if (data is BeHitBoxData hit && mPlayerData.isRide &&
            EntityUtil.GetState(hit.targetMotion) is State.RIGIDITY or State.RigiditySlight)
        {
            OnGotDamage(hit.hitId, hit.hurt, hit.hitBoxConfig);
            return;
        }
        UnRide();
        base.OnBehit(data);
    }

    protected override void OnUseSkill()
    {
        if (mSkillConfig is not null)
            UnRide();
        base.OnUseSkill();
    }

    /// <summary>A mount that can't be loaded gives way to the usual one.</summary>
    public override bool LoadError(string path)
    {
        if (base.LoadError(path))
            return true;
        mPlayerModel.GiveUp(path);
        if (path != mRideModelConfig?.modelPath)
            return false;
        int usual = GetOtherMount(path);
        if (usual > 0)
            mPlayerData.outlook.rideModelId = usual;
        else
            UnRide();
        return usual > 0;
    }

    private void OnRideMagicIdChange(KxData data) => OnUpdateMoreMount();

    private void OnUpdateMoreMount()
    {
        mPlayerModel.DeleteMoreMountModel();
        mGuests.Clear();
        OnUpdateMoreMountInfo();
    }

    /// <summary>Whoever drives shows all who ride along.</summary>
    protected virtual void OnUpdateMoreMountInfo()
    {
        if (!isStory)
            HidePassenger();
        PropData props = mPlayerData.coreProp;
        if (props.GetLongProp(PropDefine.driverId) != 0 && ConfigHelper.GetConfig<MagicalConfig>(
            ResourceDefine.MagicCfg, props.GetIntProp(PropDefine.driverMagicalId, false)) is { } mount)
        {
            List<string> riders = GetRiders();
            // The first one is the driver.
            for (int i = 1; i < riders.Count; i++)
                if (int.TryParse(riders[i], CultureInfo.InvariantCulture, out int profession) && profession > 0)
                {
                    mPlayerModel.MoreRideMount(GetPassengerModel(mount.passengerModel, profession), i - 1);
                    if (mPlayerModel.GetPassenger(i - 1) is { } guest)
                        mGuests[i - 1] = new(guest);
                }
            TakeOn();
        }
        OnEquipEffectChange();
    }

    /// <summary>They wear what they do on foot. It may change on the way, and they may be told of later than their seats.</summary>
    private void DressGuests()
    {
        foreach ((int seat, Wardrobe clothes) in mGuests)
            if (scene.FindGuest(id, seat + FIRST_PASSENGER) is { } guest)
                clothes.Update(guest.outlook);
    }

    /// <summary>Somebody else shows him then, who may need a while for it. All else that hides him goes on.</summary>
    protected void HidePassenger()
    {
        mIsGettingOn = IsPassenger && isActive;
        mPlayerData.SetCarried(IsPassenger && !isActive);
    }

    /// <summary>Whoever is seen on his horse by now isn't beside it any more.</summary>
    private void TakeOn()
    {
        foreach (int seat in mGuests.Keys)
            if (scene.FindGuest(id, seat + FIRST_PASSENGER) is { } guest)
                scene.GetObjectById<PlayerEntity>(guest.id)?.GetOn();
    }

    /// <summary>He is seen where he stood until he is on horseback.</summary>
    private void GetOn()
    {
        if (!mIsGettingOn || IsAwaitedOnHorseback())
            return;
        mIsGettingOn = false;
        mPlayerData.SetCarried(true);
    }

    private bool IsAwaitedOnHorseback()
    {
        PropData props = mPlayerData.coreProp;
        int seat = props.GetIntProp(PropDefine.passengerId, false) - FIRST_PASSENGER;
        return scene.GetObjectById<PlayerEntity>(props.GetLongProp(PropDefine.driverId)) is { isActive: true } rider &&
            rider.mPlayerModel.IsAwaited(seat);
    }

    /// <returns>What the server says of each rider, nobody if that can't be read.</returns>
    protected List<string> GetRiders()
    {
        string text = mPlayerData.coreProp.GetStringProp(PropDefine.passengerProfs);
        List<string> riders = [];
        try
        {
            if (text.Length > 0 && JsonValue.Parse(text) is { IsArray: true } list)
                for (int i = 0; i < list.Count; i++)
                    riders.Add(list[i]?.ToString() ?? "");
        }
        catch (JsonException e)
        {
            LogHelper.Warning($"The riders of player {id} can't be read: {e.Message}");
        }
        return riders;
    }

    private static int GetPassengerModel(int[]? models, int profession) => models switch
    {
        [var forAll] => forAll,
        { } own when profession <= own.Length => own[profession - 1],
        _ => 0,
    };
}
