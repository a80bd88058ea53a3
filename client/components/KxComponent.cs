using Engine;
using Kestrun.Game;

namespace Kestrun.Com;

/// <summary>
/// The base class of components. Components don't call each other, but exchange events through their owner's listener.
/// They load assets for the owner. If an asset isn't loaded yet, the owner raises an event as soon as it is.
/// </summary>
public abstract partial class KxComponent(string name) : IComponent
{
    public const string COM_ANIMATION = "animation";
    public const string COM_ATTACK = "attack";
    public const string COM_AUDIO = "audio";
    public const string COM_BEHIT = "behit";
    public const string COM_NAME = "name";
    public const string COM_HUD = "hud";
    public const string COM_LISTENER = "listener";
    public const string COM_MODEL = "model";
    public const string COM_MOVE = "move";
    public const string COM_STATE = "state";
    public const string COM_DEBUG_DRAW = "debug_draw";
    public const string COM_TRACK = "track";
    public const string COM_EFFECT = "effect";
    public const string COM_MATERIAL = "material";

    protected IListener? mListener;
    /// <summary>The owner's model object, or null.</summary>
    protected SceneObject? mOriginObject;
    protected Transform? mTransform;
    protected long mID;
    private bool mInView;
    private bool mInHide;

    public long id => mID;
    public string name { get; } = name;
    public SceneManager? scene { get; set; }

    public bool inView
    {
        get => mInView;
        set
        {
            if (mInView == value)
                return;
            mInView = value;
            OnInViewChange();
        }
    }

    public bool inHide
    {
        get => mInHide;
        set
        {
            if (mInHide == value)
                return;
            mInHide = value;
            OnInHideChange();
        }
    }

    public void SetID(long id) => mID = id;
    public void AddEventListener(IListener? listener) => mListener = listener;

    public void UpdateComponent(SceneObject? obj)
    {
        if (obj == null)
            return;
        mOriginObject = obj;
        mTransform = obj.Transform;
        OnUpdateComponent();
    }

    public virtual void Create() => Init();
    public virtual void Loop() { }

    public virtual void Destroy()
    {
        UnInit();
        mOriginObject = null;
        mTransform = null;
    }

    protected virtual void OnInViewChange() { }
    protected virtual void OnInHideChange() { }
    /// <summary>Called when there is a new model object.</summary>
    protected virtual void OnUpdateComponent() { }
    protected virtual void Init() { }
    protected virtual void UnInit() { }
}
