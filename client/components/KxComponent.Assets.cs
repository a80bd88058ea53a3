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
    /// The same in its turn among all entities that wait. Hands over an object out of the pool and true, or the template
    /// (none if there isn't any) and false; <see cref="MakeObject"/> makes an object of either.
    /// </summary>
    protected virtual void LoadGoInstance(string path, bool isSync, TwoDelegate<EngineObject?, bool> callback) =>
        ResourceHelper.LoadGoEntity(path, isSync, callback, mID);

    protected static SceneObject? MakeObject(EngineObject? asset) =>
        asset is Template { IsDestroyed: false } template ? template.Instantiate() : (asset as SceneObject).OrNull();

    /// <summary>Gives an object back to the pool.</summary>
    protected virtual void DestroyObj(string path, SceneObject? obj) => ResourceHelper.DestoryGOEntity(path, obj);

    protected virtual Template? LoadGo(string path) => ResourceHelper.LoadResource<Template>(path, true, mID);
    protected virtual Material? LoadMaterial(string path) => ResourceHelper.LoadResource<Material>(path, true, mID);
    protected virtual Shader? LoadShader(string path) => ResourceHelper.LoadResource<Shader>(path, true, mID);
    protected virtual AudioClip? LoadAudio(string path) => ResourceHelper.LoadResource<AudioClip>(path, true, mID);

    /// <summary>Puts a model among all others.</summary>
    protected virtual void SetParent(Transform? trans) => GlobalContext.AssignModelRoot(trans);
}
