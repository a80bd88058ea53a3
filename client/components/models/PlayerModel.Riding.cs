using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <content>The mount of the character, and the passengers on it.</content>
public sealed partial class PlayerModel
{
    private readonly Dictionary<int, Passenger> mPassengers = [];
    private Mount? mMount;
    private string mRidePath = "";
    /// <summary>
    /// True if the mount must be loaded in the next update. It can't be loaded together with the rider's object, because
    /// the event about that object must be raised before the events about the mount.
    /// </summary>
    private bool mMustLoadMount;
    /// <summary>The quality setting for which the mount's ornaments are shown, or -1 if they must be updated.</summary>
    private int mQuality = -1;
    private bool mAlwaysEffect;

    public void Ride(string? path)
    {
        if (string.IsNullOrEmpty(path))
            return;
        mRidePath = path;
        mMustLoadMount = true;
    }

    public void UnRide()
    {
        mRidePath = "";
        Dismount();
        mPassengers.Clear();
    }

    public void SetAlwaysEffect() => mAlwaysEffect = true;

    public void MoreRideMount(int modelId, int index)
    {
        int seats = ConfigHelper.GetParamConfig()?.GetInt("multipleMountMaGuest", -1) ?? 0;
        if (index < 0 || index >= seats || mPassengers.ContainsKey(index))
            return;
        string? path = ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, modelId)?.modelPath;
        if (path is null)
            return;
        var passenger = new Passenger(path, seatNumber: index + 1, new CharacterMesh(LoadGo));
        mPassengers[index] = passenger;
        LoadPassenger(passenger);
    }

    public IDressable? GetPassenger(int index) => mPassengers.GetValueOrDefault(index)?.Mesh;

    public bool IsPassengerLoading(int index)
    {
        Passenger? passenger = mPassengers.GetValueOrDefault(index);
        return passenger is not null && passenger.ModelObject == null;
    }

    public void DeleteMoreMountModel()
    {
        foreach (Passenger passenger in mPassengers.Values)
            RemovePassenger(passenger);
        mPassengers.Clear();
    }

    private void LoadMount()
    {
        mMustLoadMount = false;
        string path = mRidePath;
        bool isNewMount = path != "" && path != mMount?.Path;
        if (isNewMount && mOriginObject != null)
            LoadGoInstance(path, mount => OnMountLoaded(path, mount));
    }

    private void OnMountLoaded(string path, SceneObject sceneObject)
    {
        // Another mount may have been chosen while this one was loading.
        bool isWanted = mOriginObject != null && path == mRidePath && path != mMount?.Path;
        Mount? mount = null;
        if (isWanted)
        {
            Dismount();
            mount = Mount.TryCreate(path, sceneObject, mOriginObject!);
        }
        if (mount is null)
        {
            DestroyObj(path, sceneObject);
            return;
        }
        mMount = mount;
        // The next update shows or hides the ornaments of the new mount.
        mQuality = -1;
        AddRenderers(mount.Skeleton.SceneObject);
        if (mount.Skin != null)
            mMesh.AddPart(Part.MOUNT, new(mount.Skin, mount.Skin.Bones));
        UpdateAfterMountChange(mount);
        foreach (Passenger passenger in mPassengers.Values)
            LoadPassenger(passenger);
        SendEvent(ComEvent.LOAD_RIDE_COMPLETE, 0);
    }

    private void Dismount()
    {
        Mount? mount = mMount;
        if (mount is null)
            return;
        mMount = null;
        foreach (Passenger passenger in mPassengers.Values)
            RemovePassenger(passenger);
        if (mount.Skeleton != null)
        {
            // Other components now remove what they have added to the mount, for example effects.
            SendEvent(ComEvent.MODEL_REMOVE_EVENT, [mount.Skeleton.SceneObject]);
            RestoreRenderers(mount.Skeleton.SceneObject);
        }
        mount.Detach();
        DestroyObj(mount.Path, mount.ModelObject);
        mMesh.RevertPart(Part.MOUNT);
        UpdateAfterMountChange(mount);
    }

    /// <summary>Called after a mount was added or removed. Most mounts change the rider's collider.</summary>
    private void UpdateAfterMountChange(Mount mount)
    {
        if (!mount.ChangesCollider)
            return;
        UpdateShadowSize();
        SendEvent(ComEvent.BEHIT_BOX_UPDATE_EVENT, 0);
    }

    /// <summary>
    /// Shows only those ornaments of the mount that the quality setting allows. All ornaments of a new mount are visible,
    /// so nothing has to be done if they are always shown.
    /// </summary>
    private void UpdateOrnaments()
    {
        // All ornaments are visible at first, so nothing has to be done if they always stay visible.
        if (mMount is null || mAlwaysEffect)
            return;
        int quality = GlobalContext.performManager.GetQuality();
        if (quality == mQuality)
            return;
        mQuality = quality;
        mMount.ShowOrnaments(quality);
    }

    /// <summary>
    /// Loads the model of a passenger and places it on its seat. Does nothing while there is no mount.
    /// </summary>
    private void LoadPassenger(Passenger passenger)
    {
        if (mMount is null || passenger.ModelObject != null)
            return;
        LoadGoInstance(passenger.Path, sceneObject => OnPassengerLoaded(passenger, sceneObject));
    }

    private void OnPassengerLoaded(Passenger passenger, SceneObject sceneObject)
    {
        // The rider may have dismounted while the model was loading, or the passenger may have left.
        bool isWanted = mMount is not null && passenger.ModelObject == null && mPassengers.ContainsValue(passenger);
        Transform? seat = null;
        if (isWanted)
            seat = GenTransByBone($"back_multi_mount_{passenger.SeatNumber}", $"multi_mount_{passenger.SeatNumber}");
        if (seat == null)
        {
            DestroyObj(passenger.Path, sceneObject);
            return;
        }
        passenger.ModelObject = sceneObject;
        sceneObject.Transform.SetParent(seat, keepWorld: false);
        CommonHelper.ResetTransform(sceneObject.Transform);
        CommonHelper.SetGOLayer(sceneObject.Transform, mOriginObject!.Layer);
        // The object with the animations is the character. Objects above it only place it on the seat.
        AnimationPlayer? character = sceneObject.GetInChildren<AnimationPlayer>();
        passenger.Mesh.AttachTo(character == null ? sceneObject : character.SceneObject);
        UpdateMeshes();
        AddRenderers(sceneObject);
    }

    private void RemovePassenger(Passenger passenger)
    {
        if (passenger.ModelObject == null)
            return;
        RestoreRenderers(passenger.ModelObject);
        passenger.Mesh.Detach();
        DestroyObj(passenger.Path, passenger.ModelObject);
        passenger.ModelObject = null;
    }

    private sealed class Passenger(string path, int seatNumber, CharacterMesh mesh)
    {
        public string Path { get; } = path;
        /// <summary>The number of the seat, from 1.</summary>
        public int SeatNumber { get; } = seatNumber;
        public SceneObject? ModelObject { get; set; }
        public CharacterMesh Mesh { get; } = mesh;
    }
}
