namespace Engine;

/// <summary>
/// Marks component classes that belong to the interface. An object gets a <see cref="RectTransform"/> when such a
/// component is added to it.
/// </summary>
internal interface IInterfaceElement;
