using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Xunit;

namespace Engine.Tests.Graphics;

/// <summary>
/// Tests the workaround for a fault in the driver for software rendering (see <see cref="GpuFences"/>). Each fence of the
/// driver contains a mutex. The tests replace the functions with which the driver creates, signals and destroys it.
/// </summary>
public sealed unsafe class GpuFencesTests : WorldTest
{
    private const int IMAGE_SIZE = 32;
    /// <summary>The number of parts on which the driver works at a time.</summary>
    private const int MAX_PARTS = 64;

    /// <summary>The functions that the driver calls without this test.</summary>
    private static nint mOriginalBroadcast, mOriginalDestroyMutex, mOriginalCreateMutex;
    private static int mBroadcastCount, mDestroyedWhileLockedCount;
    private static int mCreatedCount;
    /// <summary>The number of others that were created while a mutex existed; the lowest number of all mutexes.</summary>
    private static int mMinAge;
    /// <summary>The existing mutexes, numbered in the order in which they were created.</summary>
    private static readonly Dictionary<nint, int> mMutexNumbers = [];

    protected override HostOptions Options => new() { Window = true, Width = 64, Height = 64 };

    /// <summary>
    /// The fault occurs if the system suspends a thread of the driver after it has reported a finished part, and before it
    /// unlocks the fence. In this test, every thread pauses there.
    /// </summary>
    [WindowFact]
    public void No_fence_is_deleted_while_a_thread_of_the_driver_has_locked_it()
    {
        Step();
        using ImportReplacer? driver = FindDriver();
        if (driver is null)
            return;
        mBroadcastCount = 0;
        mDestroyedWhileLockedCount = 0;
        delegate* unmanaged[Cdecl]<nint, int> broadcast = &BroadcastAndPause, destroy = &CheckAndDestroyMutex;
        driver.Replace("pthread_cond_broadcast", (nint)broadcast, out mOriginalBroadcast);
        driver.Replace("pthread_mutex_destroy", (nint)destroy, out mOriginalDestroyMutex);
        Assert.True(mOriginalBroadcast != 0 && mOriginalDestroyMutex != 0);

        // Changing the target ends a part each time.
        RenderTexture[] targets = [new(IMAGE_SIZE, IMAGE_SIZE), new(IMAGE_SIZE, IMAGE_SIZE)];
        for (int i = 0; i < 300; i++)
        {
            targets[i % 2].GpuTarget.BindForDrawing();
            Gpu.Clear(depth: true, color: true, Color.White);
            Thread.Sleep(i % 5);
        }
        Step();

        Assert.True(mBroadcastCount > 0);
        Assert.Equal(0, mDestroyedWhileLockedCount);
    }

    /// <summary>
    /// This includes the fences of parts that the driver would end by itself, because a texture is changed or read.
    /// </summary>
    [WindowFact]
    public void Each_fence_exists_until_the_driver_has_created_many_others()
    {
        Step();
        using ImportReplacer? driver = FindDriver();
        if (driver is null)
            return;
        mCreatedCount = 0;
        mMinAge = int.MaxValue;
        mMutexNumbers.Clear();
        delegate* unmanaged[Cdecl]<nint, nint, int> create = &CreateNumberedMutex;
        delegate* unmanaged[Cdecl]<nint, int> destroy = &DestroyNumberedMutex;
        driver.Replace("pthread_mutex_init", (nint)create, out mOriginalCreateMutex);
        driver.Replace("pthread_mutex_destroy", (nint)destroy, out mOriginalDestroyMutex);
        Assert.True(mOriginalCreateMutex != 0 && mOriginalDestroyMutex != 0);

        RenderTexture target = new(IMAGE_SIZE, IMAGE_SIZE), copy = new(IMAGE_SIZE, IMAGE_SIZE);
        uint[] pixels = new uint[IMAGE_SIZE * IMAGE_SIZE];
        for (int i = 0; i < 300; i++)
        {
            target.GpuTarget.BindForDrawing();
            Gpu.Clear(depth: true, color: true, Color.White);
            target.GpuTarget.WriteBgra(pixels);
            Gpu.Clear(depth: true, color: true, Color.White);
            Engine.Graphics.Blit(target, copy);
        }
        Step();

        Assert.InRange(mMinAge, MAX_PARTS, mCreatedCount);
    }

    /// <summary>Finds the driver for software rendering. Returns null if another driver is in use.</summary>
    private static ImportReplacer? FindDriver()
    {
        ImportReplacer? driver = ImportReplacer.TryCreate("swrast_dri.so") ?? ImportReplacer.TryCreate("libgallium");
        return Gpu.IsSoftware ? driver : null;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int BroadcastAndPause(nint condition)
    {
        Interlocked.Increment(ref mBroadcastCount);
        int result = ((delegate* unmanaged[Cdecl]<nint, int>)mOriginalBroadcast)(condition);
        Thread.Sleep(1);
        return result;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int CheckAndDestroyMutex(nint mutex)
    {
        // A mutex begins with a number that is 0 while the mutex isn't locked.
        bool isLocked = Volatile.Read(ref *(int*)mutex) != 0;
        if (isLocked)
            Interlocked.Increment(ref mDestroyedWhileLockedCount);
        return ((delegate* unmanaged[Cdecl]<nint, int>)mOriginalDestroyMutex)(mutex);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int CreateNumberedMutex(nint mutex, nint attributes)
    {
        lock (mMutexNumbers)
        {
            mCreatedCount++;
            mMutexNumbers[mutex] = mCreatedCount;
        }
        return ((delegate* unmanaged[Cdecl]<nint, nint, int>)mOriginalCreateMutex)(mutex, attributes);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int DestroyNumberedMutex(nint mutex)
    {
        lock (mMutexNumbers)
        {
            bool isKnown = mMutexNumbers.Remove(mutex, out int number);
            if (isKnown)
                mMinAge = Math.Min(mMinAge, mCreatedCount - number);
        }
        return ((delegate* unmanaged[Cdecl]<nint, int>)mOriginalDestroyMutex)(mutex);
    }
}
