using Engine;

namespace Kestrun.UI;

/// <summary>Text with links that can be clicked and pictures between its words.</summary>
public sealed class KxLinkText : Text
{
    private KxLinkClickEvent? mOnLinkClick;

    /// <summary>Gets the data of the link that was clicked.</summary>
    public KxLinkClickEvent onlinkClick => mOnLinkClick ??= new();

    public sealed class KxLinkClickEvent
    {
        private Action<string>? mListeners;

        public void AddListener(Action<string> listener) => mListeners += listener;
        public void RemoveListener(Action<string> listener) => mListeners -= listener;
        public void Invoke(string data) => mListeners?.Invoke(data);
    }
}
