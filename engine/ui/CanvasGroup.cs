namespace Engine;

/// <summary>
/// Sets the opacity of its object and of everything inside it, and whether the player can use these elements.
/// </summary>
public sealed class CanvasGroup : Behaviour, IInterfaceElement
{
    private bool mInteractable = true;

    public float Alpha { get; set; } = 1;
    /// <summary>True if the player can use the controls inside the group.</summary>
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

    /// <summary>
    /// True if the elements in the group receive pointer events. Otherwise the elements behind them do.
    /// </summary>
    public bool BlocksPointer { get; set; } = true;
    public bool IgnoreParentGroups { get; set; }

    /// <summary>Returns true if all groups that contain an element allow the player to use it.</summary>
    internal static bool AllowsInteraction(Transform element)
    {
        for (Transform? current = element; current is not null; current = current.Parent)
        {
            if (current.SceneObject.GetComponent<CanvasGroup>() is not { Enabled: true } group)
                continue;
            if (!group.Interactable)
                return false;
            if (group.IgnoreParentGroups)
                return true;
        }
        return true;
    }

    internal override void OnActivated() => Transform.MarkTreeChanged();
    internal override void OnDeactivated() => Transform.MarkTreeChanged();

    private static void RefreshControls(Transform root)
    {
        foreach (Component component in root.SceneObject.Components)
            if (component is Selectable control)
                control.UpdateAppearance();
        for (int i = 0; i < root.ChildCount; i++)
            RefreshControls(root.GetChild(i));
    }
}
