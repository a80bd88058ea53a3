namespace Kestrun.Com;

/// <content>The key frames of the current motion. Each key frame raises one event in each loop of the motion.</content>
public sealed partial class KxAnimation
{
    /// <summary>
    /// If the time of a key frame is after the end of the motion, it is set to this many seconds before the end.
    /// </summary>
    private const float END_MARGIN = 0.0001f;

    /// <summary>
    /// The key frames, sorted by time. Only the first <see cref="mKeyCount"/> are valid. The other objects are kept so
    /// that they can be used again.
    /// </summary>
    private readonly List<KeyData> mKeyDatas = [];
    private int mKeyCount;
    /// <summary>Seconds since the motion has started.</summary>
    private float mProccess;
    /// <summary>Increased when a motion starts and when the key frames change.</summary>
    private int mMotionVersion;

    /// <summary>
    /// Adds a key frame after those with an earlier or the same time. The order matters if several key frames are due
    /// in one frame: the hit of an attack must land before the next targets are searched.
    /// </summary>
    public void AddKeyFrame(KeyFrameType type, float time, int index)
    {
        // The list may have unused entries behind the first mKeyCount ones. Reuse the first of them.
        if (mKeyCount == mKeyDatas.Count)
            mKeyDatas.Add(new KeyData());
        KeyData key = mKeyDatas[mKeyCount];
        key.type = type;
        key.time = time;
        key.index = index;
        key.check = false;

        // Move later key frames up by one.
        int position = mKeyCount;
        while (position > 0 && mKeyDatas[position - 1].time > time)
        {
            mKeyDatas[position] = mKeyDatas[position - 1];
            position--;
        }
        mKeyDatas[position] = key;
        mKeyCount++;
    }

    public void ClearKeyData()
    {
        ResetTime();
        mKeyCount = 0;
    }

    /// <summary>Copies the key frames, because other entities use the same list.</summary>
    public void SetKeyData(List<KeyData>? keys)
    {
        ClearKeyData();
        if (keys is null)
            return;
        foreach (KeyData key in keys)
            AddKeyFrame(key.type, key.time, key.index);
    }

    private void ResetTime()
    {
        mProccess = 0;
        // If this happens during an update, the update sees the new number and skips the rest of the old motion.
        mMotionVersion++;
    }

    /// <summary>
    /// Raises the events of the key frames that are due, in their order. If one of them starts another motion, the rest
    /// is skipped.
    /// </summary>
    /// <param name="motionVersion">The value of <see cref="mMotionVersion"/> at the beginning of the update.</param>
    /// <param name="isLoopOver">
    /// True if a new loop of the motion starts after this update. The new loop raises all key frames again.
    /// </param>
    private void RaiseKeyFrames(int motionVersion, bool isLoopOver)
    {
        for (int i = 0; i < mKeyCount; i++)
        {
            // The event of the previous key frame may have started another motion.
            if (mMotionVersion != motionVersion)
                return;
            KeyData key = mKeyDatas[i];
            if (mLength > 0 && key.time > mLength)
                key.time = mLength - END_MARGIN;
            // "check" is true if the key frame has already been raised in this loop.
            bool isDue = !key.check && key.time <= mProccess;
            // The next loop of the motion raises the key frame again.
            if (isLoopOver)
                key.check = false;
            else if (isDue)
                key.check = true;
            if (isDue)
                SendEvent(ComEvent.MOTION_KEY_EVENT, (long)key.type, key.index);
        }
    }
}
