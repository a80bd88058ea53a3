namespace Engine;

/// <summary>A part of a scene object. Shares its name.</summary>
public class Component : EngineObject
{
    public SceneObject SceneObject { get; internal set; } = null!;
    public Transform Transform => SceneObject.Transform;
    public override string Name { get => SceneObject.Name; set => SceneObject.Name = value; }

    public T? GetComponent<T>() where T : class => SceneObject.GetComponent<T>();

    /// <summary>
    /// The object became active in the hierarchy (or the component was added to an active one): where renderers,
    /// colliders and lights enter the lists that the engine walks. Comes before the hooks of behaviours.
    /// </summary>
    internal virtual void Activated() { }

    /// <summary>The object was switched off or destroyed; comes at once, not at the frame's end.</summary>
    internal virtual void Deactivated() { }
}
