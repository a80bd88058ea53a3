namespace Kestrun;

/// <content>The events, each made when it is first asked for. Their argument is the pointer's event.</content>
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
    /// <summary>In every frame in which the element is the selected one.</summary>
    [Given] public KxEngineEvent onUpdateSelect { get => mOnUpdateSelect ??= new(); set => mOnUpdateSelect = value; }
    /// <summary>In every frame of a press.</summary>
    [Given] public KxEngineEvent onDowning { get => mOnDowning ??= new(); set => mOnDowning = value; }
    /// <summary>Once a press, unless it became a drag.</summary>
    public KxEngineEvent onLongPress { get => mOnLongPress ??= new(); set => mOnLongPress = value; }
    public KxEngineEvent onDrag { get => mOnDrag ??= new(); set => mOnDrag = value; }
    [Given] public KxEngineEvent onBeginDrag { get => mOnBeginDrag ??= new(); set => mOnBeginDrag = value; }
    [Given] public KxEngineEvent onEndDrag { get => mOnEndDrag ??= new(); set => mOnEndDrag = value; }
    [Given] public KxEngineEvent onDrop { get => mOnDrop ??= new(); set => mOnDrop = value; }
    /// <summary>A press is over: after a click, or after a drag.</summary>
    [Given] public KxEngineEvent onPointEnd { get => mOnPointEnd ??= new(); set => mOnPointEnd = value; }
}
