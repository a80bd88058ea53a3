namespace Kestrun;

/// <summary>Something that scripts can listen to. Each listener gets one object.</summary>
public class KxEngineEvent
{
    private Action<object?>? mListeners;

    public void AddListener(Action<object?> listener) => mListeners += listener;
    public void RemoveListener(Action<object?> listener) => mListeners -= listener;
    public void Invoke(object? argument) => mListeners?.Invoke(argument);
}
