using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Tests.Components;

/// <summary>
/// One of the sample game's beings with the components that move it, which work in every frame as those of an entity do.
/// It does nothing by itself.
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

    /// <summary>What it told of: "hit over", "key EFFECT 0", "there".</summary>
    public List<string> Events { get; } = [];

    public static ComponentOwner CreateOwner(SceneManager scene, long id, KxModel? model = null)
    {
        ComponentOwner being = new SceneObject($"being {id}").AddComponent<ComponentOwner>();
        being.Model = model ?? new KxModel();
        being.mComponents.AddRange(
            [being.Listener, being.Audio, being.Animation, being.Move, being.Track, being.Model]);
        foreach (IComponent component in being.mComponents)
        {
            component.scene = scene;
            component.AddEventListener(being.Listener);
            component.SetID(id);
        }
        being.CreateComponents();
        return being;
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
        Listener.AddEvent(ComEvent.MOTION_KEY_EVENT, (long type, int index) => Events.Add($"key {(KeyFrameType)type} {index}"));
        Listener.AddEvent(ComEvent.MOTION_PLAY_END_EVENT, (string name) => Tell($"{name} over"));
        Listener.AddEvent(ComEvent.MOTION_BREAK_EVENT, (string name) => Tell($"{name} broken off"));
        Listener.AddEvent(ComEvent.MOVE_POINT_END_EVENT, (long _) => Events.Add("there"));
        Listener.AddEvent(ComEvent.MOVE_DIR_END_EVENT, (long _) => Events.Add("far enough"));
    }

    /// <summary>As the table of models has it.</summary>
    public void SetModel(int modelId, Vector3 position)
    {
        ModelConfig row = ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, modelId)!;
        Model.SetIntialTransform(position, Quaternion.Identity);
        Model.ChangeModelByPath(row.modelPath);
        Animation.UpdateMotionData(row.motionPath, true);
    }

    /// <summary>As an entity does it: from the beginning, with the key frames of this motion.</summary>
    public void PlayMotion(string motion, params (KeyFrameType Type, float Time)[] keys)
    {
        Animation.SetKeyData([.. keys.Select((key, i) => new KeyData { type = key.Type, time = key.Time, index = i })]);
        Animation.PlayMotion(motion, true, 1);
    }

    /// <param name="motions">What riders do on it, beside the mount's own file.</param>
    public void Ride(int modelId, string motions)
    {
        ModelConfig row = ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, modelId)!;
        ((PlayerModel)Model).Ride(row.modelPath);
        Animation.AddMixMotionFile(row.motionPath);
        Animation.AddMixMotionFile($"{row.path}/{motions}");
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

    private bool Tell(string what)
    {
        Events.Add(what);
        return true;
    }
}
