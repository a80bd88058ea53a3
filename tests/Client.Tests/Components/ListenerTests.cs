using Kestrun.Com;

namespace Kestrun.Tests.Components;

public sealed class ListenerTests
{
    private readonly List<string> mHeard = [];
    private readonly KxListener mListener = new();
    private readonly KxModel mOne = new(), mOther = new();

    [Fact]
    public void Components_of_one_owner_hear_one_another_by_event_and_shape()
    {
        mOne.SendEvent(ComEvent.FADED_EVENT, 1);
        mOne.AddEventListener(mListener);
        mOther.AddEventListener(mListener);
        mOther.AddEvent(ComEvent.FADED_EVENT, OnFaded);
        mOther.AddEvent(ComEvent.FADED_EVENT, (long a, int b) => mHeard.Add($"two: {a} {b}"));
        mOther.AddEvent(ComEvent.LOAD_COMPLETE, (string path) => mHeard.Remove(path));

        mOne.SendEvent(ComEvent.FADED_EVENT, 2);
        mOne.SendEvent(ComEvent.FADED_EVENT, 3, 4);
        mOne.SendEvent(ComEvent.FADED_EVENT, 5, true);
        mOther.RemoveEvent(ComEvent.FADED_EVENT, OnFaded);
        mOne.SendEvent(ComEvent.FADED_EVENT, 6);
        Assert.Equal(["one: 2", "two: 3 4"], mHeard);

        // Whoever forgot to stop listening hears nothing of the next owner.
        mListener.Destroy();
        mOne.SendEvent(ComEvent.FADED_EVENT, 7, 8);
        Assert.Equal(2, mHeard.Count);
    }

    private void OnFaded(long value) => mHeard.Add($"one: {value}");
}
