namespace Kestrun;

/// <content>
/// The events that scripts can handle. Each event object is created when it is first used. The handlers receive the
/// event of the pointer.
/// </content>
public partial class UIEventTrigger
{
    private KxEngineEvent? mOnClick, mOnDown, mOnUp, mOnEnter, mOnExit, mOnSelect, mOnUpdateSelect;
    private KxEngineEvent? mOnDowning, mOnLongPress, mOnDrag, mOnBeginDrag, mOnEndDrag, mOnDrop, mOnPointEnd;

    [Given] public KxEngineEvent onClick { get => mOnClick ??= new(); set => mOnClick = value; }
    public KxEngineEvent onDown { get => mOnDown ??= new(); set => mOnDown = value; }
    public KxEngineEvent onUp { get => mOnUp ??= new(); set => mOnUp = value; }
    public KxEngineEvent onEnter { get => mOnEnter ??= new(); set => mOnEnter = value; }
    public KxEngineEvent onExit { get => mOnExit ??= new(); set => mOnExit = value; }
    [Given] public KxEngineEvent onSelect { get => mOnSelect ??= new(); set => mOnSelect = value; }
    /// <summary>Raised in each frame while the element is selected.</summary>
    [Given] public KxEngineEvent onUpdateSelect { get => mOnUpdateSelect ??= new(); set => mOnUpdateSelect = value; }
    /// <summary>Raised in each frame while the element is pressed.</summary>
    [Given] public KxEngineEvent onDowning { get => mOnDowning ??= new(); set => mOnDowning = value; }
    /// <summary>Raised once for each long press, unless the press has become a drag.</summary>
    public KxEngineEvent onLongPress { get => mOnLongPress ??= new(); set => mOnLongPress = value; }
    public KxEngineEvent onDrag { get => mOnDrag ??= new(); set => mOnDrag = value; }
    [Given] public KxEngineEvent onBeginDrag { get => mOnBeginDrag ??= new(); set => mOnBeginDrag = value; }
    [Given] public KxEngineEvent onEndDrag { get => mOnEndDrag ??= new(); set => mOnEndDrag = value; }
    [Given] public KxEngineEvent onDrop { get => mOnDrop ??= new(); set => mOnDrop = value; }
    /// <summary>Raised at the end of each click and each drag.</summary>
    [Given] public KxEngineEvent onPointEnd { get => mOnPointEnd ??= new(); set => mOnPointEnd = value; }
}
