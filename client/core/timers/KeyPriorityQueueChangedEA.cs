namespace Kestrun;

/// <summary>The heads of a queue before and after a change.</summary>
public sealed class KeyPriorityQueueChangedEA<T>(T? oldFirstElement, T? newFirstElement) : EventArgs
{
    public T? OldFirstElement { get; } = oldFirstElement;
    public T? NewFirstElement { get; } = newFirstElement;
}
