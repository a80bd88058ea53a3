using Kestrun.Com;

namespace Kestrun.Tests.Components;

public sealed class ListenerTests
{
    private readonly List<string> mReceived = [];
    private readonly KxListener mListener = new();
    private readonly KxModel mSender = new();
    private readonly KxModel mReceiver = new();

    [Fact]
    public void An_event_is_received_by_the_handlers_with_the_same_parameter_types()
    {
        // Without a listener, events are ignored.
        mSender.SendEvent(ComEvent.FADED_EVENT, 1L);
        mSender.AddEventListener(mListener);
        mReceiver.AddEventListener(mListener);
        mReceiver.AddEvent(ComEvent.FADED_EVENT, OnFaded);
        mReceiver.AddEvent(ComEvent.FADED_EVENT, (long a, int b) => mReceived.Add($"two arguments: {a} {b}"));
        // This handler is for another event, so it isn't called.
        mReceiver.AddEvent(ComEvent.LOAD_COMPLETE, (string path) => mReceived.Remove(path));

        mSender.SendEvent(ComEvent.FADED_EVENT, 2L);
        mSender.SendEvent(ComEvent.FADED_EVENT, 3L, 4);
        // There is no handler for a long and a bool.
        mSender.SendEvent(ComEvent.FADED_EVENT, 5L, true);
        // After its removal, a handler receives no more events.
        mReceiver.RemoveEvent(ComEvent.FADED_EVENT, OnFaded);
        mSender.SendEvent(ComEvent.FADED_EVENT, 6L);
        Assert.Equal(["one argument: 2", "two arguments: 3 4"], mReceived);

        // At the end of the owner, handlers that weren't unregistered are removed too.
        mListener.Destroy();
        mSender.SendEvent(ComEvent.FADED_EVENT, 7L, 8);
        Assert.Equal(2, mReceived.Count);
    }

    private void OnFaded(long value) => mReceived.Add($"one argument: {value}");
}
