namespace Kestrun;

/// <summary>The first value of a queue before and after a change.</summary>
public sealed class KeyPriorityQueueChangedEA<T>(T? oldFirstElement, T? newFirstElement) : EventArgs
{
    [Given] public T? OldFirstElement { get; } = oldFirstElement;
    [Given] public T? NewFirstElement { get; } = newFirstElement;
}
