namespace Kestrun;

/// <summary>Base class of entities and effects. The client's managers update these objects, not the engine.</summary>
public abstract class KxObject
{
    protected long mId;
    protected bool mIsActive;

    public long id { get => mId; set => mId = value; }
    public bool isActive => mIsActive;

    public virtual void Init() { }
    public virtual void Uninit() => mIsActive = false;
    public abstract void Loop();
    public virtual void SetActive(bool value) => mIsActive = value;
}
