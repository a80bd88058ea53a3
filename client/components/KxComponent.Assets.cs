using Engine;

namespace Kestrun.Com;

/// <content>
/// Loads assets for the owner. If an asset isn't loaded yet, the methods without a callback return null. As soon as it
/// is loaded, the owner raises <see cref="ComEvent.LOAD_COMPLETE"/> with its path, and the component calls them again.
/// </content>
public abstract partial class KxComponent
{
    /// <summary>Returns an object from the pool, or a new one.</summary>
    protected virtual SceneObject? LoadGoInstance(string path) => ResourceHelper.LoadGoInstanceEntity(path, mID);

    /// <summary>
    /// Passes an object from the pool, or a new one, to the callback. If the object's template isn't loaded yet, the
    /// callback is called later, so that loading doesn't slow down the frame. The callback must return the object to
    /// the pool if it isn't needed any more.
    /// </summary>
    protected void LoadGoInstance(string path, Action<SceneObject> ready)
    {
        SceneObject? available = ResourceHelper.IsResourceLoaded(path) ? LoadGoInstance(path) : null;
        if (available != null)
            ready(available);
        else
            ResourceHelper.LoadGoEntity(path, isSync: false, OnLoaded, mID);

        void OnLoaded(EngineObject? asset, bool isPoolObj)
        {
            // The asset is either an object from the pool or a template for new objects.
            SceneObject? loaded;
            if (isPoolObj)
                loaded = asset as SceneObject;
            else
                loaded = (asset as Template).OrNull()?.Instantiate();
            if (loaded != null)
                ready(loaded);
        }
    }

    /// <summary>Returns an object to the pool.</summary>
    protected virtual void DestroyObj(string path, SceneObject? obj) => ResourceHelper.DestoryGOEntity(path, obj);

    /// <summary>
    /// Passes a template to the callback, which can read data from it. If the template isn't loaded yet, the callback
    /// is called later.
    /// </summary>
    protected void LoadGo(string path, Action<Template> ready)
    {
        Template? available = ResourceHelper.IsResourceLoaded(path) ? LoadGo(path) : null;
        if (available != null)
            ready(available);
        else
            ResourceHelper.LoadGoTemplate(path, isSync: false, OnLoaded, mID);

        void OnLoaded(EngineObject? asset, bool isPoolObj)
        {
            var loaded = asset as Template;
            if (loaded != null)
                ready(loaded);
        }
    }

    protected virtual Template? LoadGo(string path) => ResourceHelper.LoadResource<Template>(path, bNeedCache: true, mID);
    protected virtual Material? LoadMaterial(string path) => ResourceHelper.LoadResource<Material>(path, bNeedCache: true, mID);
    protected virtual Shader? LoadShader(string path) => ResourceHelper.LoadResource<Shader>(path, bNeedCache: true, mID);
    protected virtual AudioClip? LoadAudio(string path) => ResourceHelper.LoadResource<AudioClip>(path, bNeedCache: true, mID);

    /// <summary>Places a model under the common parent of all models.</summary>
    protected virtual void SetParent(Transform? trans) => GlobalContext.AssignModelRoot(trans);
}
