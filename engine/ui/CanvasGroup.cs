namespace Engine;

/// <summary>Shared look and behaviour of everything below it.</summary>
public sealed class CanvasGroup : Behaviour, IInterfaceElement
{
    private bool mInteractable = true;

    public float Alpha { get; set; } = 1;
    /// <summary>Controls below it can be used.</summary>
    public bool Interactable
    {
        get => mInteractable;
        set
        {
            if (mInteractable == value)
                return;
            mInteractable = value;
            if (SceneObject is not null)
                RefreshControls(Transform);
        }
    }

    /// <summary>What is below it takes the pointer; otherwise it falls through.</summary>
    public bool BlocksPointer { get; set; } = true;
    public bool IgnoreParentGroups { get; set; }

    /// <summary>Whether all groups around an element let its controls be used.</summary>
    internal static bool AllowsUse(Transform element)
    {
        for (Transform? at = element; at is not null; at = at.Parent)
        {
            if (at.SceneObject.GetComponent<CanvasGroup>() is not { Enabled: true } group)
                continue;
            if (!group.Interactable)
                return false;
            if (group.IgnoreParentGroups)
                return true;
        }
        return true;
    }

    internal override void Activated() => Transform.MarkTreeChanged();
    internal override void Deactivated() => Transform.MarkTreeChanged();

    private static void RefreshControls(Transform at)
    {
        foreach (Component component in at.SceneObject.Components)
            if (component is Selectable control)
                control.Refresh();
        for (int i = 0; i < at.ChildCount; i++)
            RefreshControls(at.GetChild(i));
    }
}
