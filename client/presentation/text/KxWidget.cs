using Engine;

namespace Kestrun.UI;

/// <summary>The base class of components that only mark the type of an interface element.</summary>
public class KxWidget : Behaviour;

public sealed class KxButton : KxWidget;
public sealed class KxListView : KxWidget;
public sealed class KxMenu : KxWidget;
public sealed class KxRichText : KxWidget;
public sealed class KxScrollView : KxWidget;
