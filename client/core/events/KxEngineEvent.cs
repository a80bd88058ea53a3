namespace Kestrun;

/// <summary>An event that scripts can listen to. Each handler gets one argument.</summary>
public class KxEngineEvent
{
    private Action<object?>? mListeners;

    public void AddListener(Action<object?> listener) => mListeners += listener;
    public void RemoveListener(Action<object?> listener) => mListeners -= listener;
    public void Invoke(object? argument) => mListeners?.Invoke(argument);
}
