using Kestrun.Game;

namespace Kestrun;

/// <summary>The base of the managers that the scene hub owns and steps.</summary>
public abstract class BaseMgr
{
    protected readonly SceneManager? sceneMgr;
    private readonly string mName;

    protected BaseMgr() : this(null, "") { }

    protected BaseMgr(SceneManager? manager, string name)
    {
        sceneMgr = manager;
        mName = name;
    }

    public string name => mName;

    public virtual void OnInit() { }
    public virtual void OnUninit() { }
    public virtual void OnLoop() { }
    /// <summary>Before the scene changes.</summary>
    public virtual void OnBefore() { }
    /// <summary>After the scene has changed.</summary>
    public virtual void OnAfter() { }
}
