using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Tests.Components;

/// <summary>
/// Owns the components that move a character of the sample game, and updates them in every frame, as an entity does. It
/// does nothing else.
/// </summary>
internal sealed class ComponentOwner : Behaviour
{
    private readonly List<IComponent> mComponents = [];

    public KxListener Listener { get; } = new();
    public KxAnimation Animation { get; } = new();
    public KxMove Move { get; } = new();
    public KxTrack Track { get; } = new();
    public KxAudio Audio { get; } = new();
    public KxModel Model { get; private set; } = null!;

    /// <summary>
    /// The events of the components, as text: "run ended", "run interrupted", "key EFFECT 0" (the type and index of a key
    /// frame), "target reached" for a walk to a point, and "distance covered" for a movement in a direction.
    /// </summary>
    public List<string> Events { get; } = [];

    public static ComponentOwner CreateOwner(SceneManager scene, long id, KxModel? model = null)
    {
        ComponentOwner owner = new SceneObject($"owner {id}").AddComponent<ComponentOwner>();
        owner.Model = model ?? new KxModel();
        owner.mComponents.AddRange(
            [owner.Listener, owner.Audio, owner.Animation, owner.Move, owner.Track, owner.Model]);
        foreach (IComponent component in owner.mComponents)
        {
            component.scene = scene;
            component.AddEventListener(owner.Listener);
            component.SetID(id);
        }
        owner.CreateComponents();
        return owner;
    }

    public void CreateComponents()
    {
        foreach (IComponent component in mComponents)
            component.Create();
        Listener.AddEvent(ComEvent.MODEL_CHANGE_EVENT, args =>
        {
            foreach (IComponent component in mComponents)
                component.UpdateComponent((SceneObject)args[0]!);
            Model.SetVisible(true);
        });
        Listener.AddEvent(
            ComEvent.MOTION_KEY_EVENT, (long type, int index) => Events.Add($"key {(KeyFrameType)type} {index}"));
        Listener.AddEvent(ComEvent.MOTION_PLAY_END_EVENT, (string name) => AddMotionEvent($"{name} ended"));
        Listener.AddEvent(ComEvent.MOTION_BREAK_EVENT, (string name) => AddMotionEvent($"{name} interrupted"));
        Listener.AddEvent(ComEvent.MOVE_POINT_END_EVENT, (long _) => Events.Add("target reached"));
        Listener.AddEvent(ComEvent.MOVE_DIR_END_EVENT, (long _) => Events.Add("distance covered"));
    }

    /// <summary>Shows a model from the table of models, and loads its motions.</summary>
    public void SetModel(int modelId, Vector3 position)
    {
        ModelConfig row = ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, modelId)!;
        Model.SetIntialTransform(position, Quaternion.Identity);
        Model.ChangeModelByPath(row.modelPath);
        Animation.UpdateMotionData(row.motionPath, clearOld: true);
    }

    /// <summary>Plays a motion from its beginning, with these key frames. Their indices count from 0.</summary>
    public void PlayMotion(string motion, params (KeyFrameType Type, float Time)[] keys)
    {
        Animation.SetKeyData([.. keys.Select((key, i) => new KeyData { type = key.Type, time = key.Time, index = i })]);
        Animation.PlayMotion(motion, isCrossFade: true, loopCount: 1);
    }

    /// <param name="modelId">The model of the mount.</param>
    /// <param name="riderMotions">The file in the mount's folder that has the motions of its rider.</param>
    public void Ride(int modelId, string riderMotions)
    {
        ModelConfig row = ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, modelId)!;
        ((PlayerModel)Model).Ride(row.modelPath);
        Animation.AddMixMotionFile(row.motionPath);
        Animation.AddMixMotionFile($"{row.path}/{riderMotions}");
    }

    public void DestroyComponents() => mComponents.ForEach(component => component.Destroy());

    protected override void OnFrame()
    {
        foreach (IComponent component in mComponents)
        {
            component.inView = true;
            component.Loop();
        }
    }

    /// <returns>True, because the listener's handlers with a text have to return a value.</returns>
    private bool AddMotionEvent(string text)
    {
        Events.Add(text);
        return true;
    }
}
