/*
 * Run passes Write to Files.Replace on the job's thread, and Write outputs the array in pieces so
 * that Progress can rise between them.
 */
using Engine;

namespace Kestrun;

/// <summary>Writes a large file without blocking the game. The file only appears when it is complete.</summary>
public sealed class WriteFileJob(string destFilePath, byte[] data) : ThreadJob
{
    private const int WIRTE_SIZE_PER_TIME = 10485760;

    private byte[] mData = data;

    protected override void Run()
    {
        try
        {
            Files.Replace(destFilePath, Write);
        }
        catch (Exception e)
        {
            Error = $"WriteFileJob failed. dst:{destFilePath} error:{e}.";
            LogHelper.Error(Error);
        }
    }

    protected override void OnJobEnd()
    {
        // Drop the array before the base method sets Finished.
        mData = [];
        base.OnJobEnd();
    }

    private void Write(FileStream file)
    {
        for (int start = 0; start < mData.Length; start += WIRTE_SIZE_PER_TIME)
        {
            // The last piece may be shorter: 25000000 bytes are written as 10485760, 10485760 and
            // 4028480.
            int count = Math.Min(WIRTE_SIZE_PER_TIME, mData.Length - start);
            file.Write(mData, start, count);
            // An empty array skips the loop, so this never divides by zero.
            Progress = (float)(start + count) / mData.Length;
        }
    }
}
