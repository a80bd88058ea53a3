namespace Engine;

/// <summary>
/// Marks the components of the interface: an object that gets one has a <see cref="RectTransform"/> from then on.
/// </summary>
internal interface IInterfaceElement;
