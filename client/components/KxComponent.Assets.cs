using Engine;

namespace Kestrun.Com;

/// <content>
/// Loads in the owner's name. What isn't at hand is none for now; once it is there, the owner posts
/// <see cref="ComEvent.LOAD_COMPLETE"/> with its path, and the component asks again.
/// </content>
public abstract partial class KxComponent
{
    /// <summary>An object out of the pool, or a new one.</summary>
    protected virtual SceneObject? LoadGoInstance(string path) => ResourceHelper.LoadGoInstanceEntity(path, mID);

    /// <summary>
    /// The same without holding up the frame: a template that isn't in memory is read when it is this owner's turn.
    /// Whoever doesn't want the object any more by then gives it back.
    /// </summary>
    protected void LoadGoInstance(string path, Action<SceneObject> ready)
    {
        SceneObject? known = ResourceHelper.IsResourceLoaded(path) ? LoadGoInstance(path) : null;
        if (known != null)
            ready(known);
        else
            ResourceHelper.LoadGoEntity(path, false, OnLoaded, mID);

        void OnLoaded(EngineObject? asset, bool isPoolObj)
        {
            SceneObject? loaded = isPoolObj ? asset as SceneObject : (asset as Template).OrNull()?.Instantiate();
            if (loaded != null)
                ready(loaded);
        }
    }

    /// <summary>Gives an object back to the pool.</summary>
    protected virtual void DestroyObj(string path, SceneObject? obj) => ResourceHelper.DestoryGOEntity(path, obj);

    /// <summary>A template to look things up in, which doesn't hold up the frame either.</summary>
    protected void LoadGo(string path, Action<Template> ready)
    {
        Template? known = ResourceHelper.IsResourceLoaded(path) ? LoadGo(path) : null;
        if (known != null)
            ready(known);
        else
            ResourceHelper.LoadGoTemplate(path, false, OnLoaded, mID);

        void OnLoaded(EngineObject? asset, bool isPoolObj)
        {
            var loaded = asset as Template;
            if (loaded != null)
                ready(loaded);
        }
    }

    protected virtual Template? LoadGo(string path) => ResourceHelper.LoadResource<Template>(path, true, mID);
    protected virtual Material? LoadMaterial(string path) => ResourceHelper.LoadResource<Material>(path, true, mID);
    protected virtual Shader? LoadShader(string path) => ResourceHelper.LoadResource<Shader>(path, true, mID);
    protected virtual AudioClip? LoadAudio(string path) => ResourceHelper.LoadResource<AudioClip>(path, true, mID);

    /// <summary>Puts a model among all others.</summary>
    protected virtual void SetParent(Transform? trans) => GlobalContext.AssignModelRoot(trans);
}
