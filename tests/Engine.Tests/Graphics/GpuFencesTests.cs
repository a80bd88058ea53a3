using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Xunit;

namespace Engine.Tests.Graphics;

public sealed unsafe class GpuFencesTests : WorldTest
{
    /// <summary>What the driver calls otherwise.</summary>
    private static nint mTell, mDestroy, mMake;
    private static int mTold, mBroken, mMade, mYoungest;
    private static readonly Dictionary<nint, int> mNumbers = [];

    protected override HostOptions Options => new() { Window = true, Width = 64, Height = 64 };

    /// <summary>
    /// The system may hold up a thread of the driver just when it has told that a part is drawn, and has yet to unlock the fence.
    /// Here it always does.
    /// </summary>
    [WindowFact]
    public void No_fence_goes_while_a_thread_of_the_driver_still_has_it_locked()
    {
        Step();
        using DriverCalls? driver = DriverCalls.Of("swrast_dri.so") ?? DriverCalls.Of("libgallium");
        if (!Gpu.IsSoftware || driver is null)
            return;
        (mTold, mBroken) = (0, 0);
        delegate* unmanaged[Cdecl]<nint, int> tell = &Tell, destroy = &Destroy;
        driver.Replace("pthread_cond_broadcast", (nint)tell, out mTell);
        driver.Replace("pthread_mutex_destroy", (nint)destroy, out mDestroy);
        Assert.True(mTell != 0 && mDestroy != 0);

        RenderTexture[] pictures = [new(32, 32), new(32, 32)];
        for (int i = 0; i < 300; i++)
        {
            pictures[i % 2].GpuTarget.BindForDrawing();
            Gpu.Clear(depth: true, color: true, Color.White);
            Thread.Sleep(i % 5);
        }
        Step();
        Assert.True(mTold > 0);
        Assert.Equal(0, mBroken);
    }

    /// <summary>Also not those of parts that the driver would end by itself, when a picture is written or read again.</summary>
    [WindowFact]
    public void Each_fence_stays_until_dozens_of_others_have_come()
    {
        Step();
        using DriverCalls? driver = DriverCalls.Of("swrast_dri.so") ?? DriverCalls.Of("libgallium");
        if (!Gpu.IsSoftware || driver is null)
            return;
        (mMade, mYoungest) = (0, int.MaxValue);
        mNumbers.Clear();
        delegate* unmanaged[Cdecl]<nint, nint, int> make = &Make;
        delegate* unmanaged[Cdecl]<nint, int> forget = &Forget;
        driver.Replace("pthread_mutex_init", (nint)make, out mMake);
        driver.Replace("pthread_mutex_destroy", (nint)forget, out mDestroy);
        Assert.True(mMake != 0 && mDestroy != 0);

        RenderTexture picture = new(32, 32), other = new(32, 32);
        uint[] pixels = new uint[32 * 32];
        for (int i = 0; i < 300; i++)
        {
            picture.GpuTarget.BindForDrawing();
            Gpu.Clear(depth: true, color: true, Color.White);
            picture.GpuTarget.WriteBgra(pixels);
            Gpu.Clear(depth: true, color: true, Color.White);
            Engine.Graphics.Blit(picture, other);
        }
        Step();
        Assert.InRange(mYoungest, 64, mMade);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int Make(nint mutex, nint kind)
    {
        lock (mNumbers)
            mNumbers[mutex] = ++mMade;
        return ((delegate* unmanaged[Cdecl]<nint, nint, int>)mMake)(mutex, kind);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int Forget(nint mutex)
    {
        lock (mNumbers)
            if (mNumbers.Remove(mutex, out int number))
                mYoungest = Math.Min(mYoungest, mMade - number);
        return ((delegate* unmanaged[Cdecl]<nint, int>)mDestroy)(mutex);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int Tell(nint condition)
    {
        Interlocked.Increment(ref mTold);
        int result = ((delegate* unmanaged[Cdecl]<nint, int>)mTell)(condition);
        Thread.Sleep(1);
        return result;
    }

    /// <summary>A lock begins with a number that is 0 while nobody has it.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int Destroy(nint mutex)
    {
        if (Volatile.Read(ref *(int*)mutex) != 0)
            Interlocked.Increment(ref mBroken);
        return ((delegate* unmanaged[Cdecl]<nint, int>)mDestroy)(mutex);
    }
}
