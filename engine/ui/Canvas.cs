namespace Engine;

public enum CanvasMode { Screen, Camera, World }

/// <summary>
/// A page of interface. Its design size scales to the target: <see cref="Scaler"/> says by which side.
/// </summary>
public sealed class Canvas : Behaviour
{
    public CanvasMode Mode { get; set; }
    public Camera? Camera { get; set; }
    public float PlaneDistance { get; set; } = 100;
    /// <summary>Later canvases are drawn over earlier ones and get the pointer first.</summary>
    public int Order { get; set; }
    public bool OverrideOrder { get; set; }
    /// <summary>Pixels of the target for one unit of the design.</summary>
    public float ScaleFactor { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Canvas RootCanvas => throw new NotImplementedException();
    /// <summary>Rebuilds and lays out everything that is dirty, ahead of the drawing.</summary>
    public static void UpdateAll() => throw new NotImplementedException();
}

/// <summary>Fits a canvas's design size to its target.</summary>
public sealed class CanvasScaler : Behaviour
{
    public Vector2 DesignSize { get; set; } = new(1136, 640);
    /// <summary>0 fits the width, 1 the height.</summary>
    public float MatchHeight { get; set; } = 1;
}

/// <summary>Shared look and behaviour of everything below it.</summary>
public sealed class CanvasGroup : Behaviour
{
    public float Alpha { get; set; } = 1;
    public bool Interactable { get; set; } = true;
    public bool BlocksPointer { get; set; } = true;
    public bool IgnoreParentGroups { get; set; }
}

/// <summary>Cuts off what its children draw outside its rectangle.</summary>
public sealed class Mask : Behaviour
{
    public bool ShowGraphic { get; set; } = true;
}
