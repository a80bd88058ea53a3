using Engine;

namespace Kestrun.Com;

/// <summary>The model of a character that can wear items and ride.</summary>
public sealed partial class PlayerModel : KxModel, IPlayerModel
{
    private readonly CharacterMesh mMesh;

    public PlayerModel() => mMesh = new(LoadGo);

    public bool isDressed
    {
        get
        {
            foreach (Passenger passenger in mPassengers.Values)
                if (passenger.ModelObject == null || !passenger.Mesh.IsComplete)
                    return false;
            return mMesh.IsComplete && (mRidePath == "" || mRidePath == mMount?.Path);
        }
    }

    public void ChangePart(string part, string? path) => mMesh.ChangePart(part, path);
    public void RevertPart(string part) => mMesh.RevertPart(part);

    public void SkipMissingFile(string path)
    {
        mMesh.SkipMissingFile(path);
        foreach (Passenger passenger in mPassengers.Values)
            passenger.Mesh.SkipMissingFile(path);
    }

    public override void Loop()
    {
        if (mMustLoadMount)
            LoadMount();
        UpdateMeshes();
        UpdateOrnaments();
        base.Loop();
    }

    protected override void UnInit()
    {
        base.UnInit();
        mMesh.ClearRequestedParts();
        mPassengers.Clear();
        mRidePath = "";
        mAlwaysEffect = false;
    }

    protected override bool LoadComplete(string path)
    {
        bool isMine = base.LoadComplete(path);
        if (mOriginObject == null)
            return isMine;
        mMesh.LoadComplete(path);
        if (path == mRidePath)
            mMustLoadMount = true;
        foreach (Passenger passenger in mPassengers.Values)
        {
            passenger.Mesh.LoadComplete(path);
            if (passenger.Path == path)
                LoadPassenger(passenger);
        }
        return isMine;
    }

    protected override void AfterCreateObject()
    {
        // Other code may have destroyed the last object, so its mount can still be set.
        mMount = null;
        mMesh.AttachTo(mOriginObject!);
        mMustLoadMount = true;
        UpdateMeshes();
    }

    protected override void BeforeDestroyObject()
    {
        Dismount();
        // The next model gets other clothes. Clothes that were set before the first model are kept, because this method
        // isn't called then.
        mMesh.ClearRequestedParts();
        mPassengers.Clear();
        mMesh.Detach();
    }

    /// <summary>Combines changed parts again, and raises an event if the model has a new mesh.</summary>
    private void UpdateMeshes()
    {
        bool hasNewMesh = mMesh.UpdateMesh();
        foreach (Passenger passenger in mPassengers.Values)
            hasNewMesh |= passenger.Mesh.UpdateMesh();
        if (hasNewMesh)
            SendEvent(ComEvent.MODEL_RENDER_EVENT, 0);
    }
}
