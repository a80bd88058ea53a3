using Engine;

namespace Kestrun.UI;

/// <summary>Marks a part of a window by its kind. It does nothing itself.</summary>
public class KxWidget : Behaviour;

public sealed class KxButton : KxWidget;
public sealed class KxListView : KxWidget;
public sealed class KxMenu : KxWidget;
public sealed class KxRichText : KxWidget;
public sealed class KxScrollView : KxWidget;
