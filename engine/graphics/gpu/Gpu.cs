using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// What OpenGL is set to now, so that only changes reach the driver. Nothing but this class binds or switches anything.
/// </summary>
internal static unsafe class Gpu
{
    /// <summary>Where textures are bound to be written; those for the next drawing stay where they are.</summary>
    public const int UPLOAD_UNIT = 13;
    private const int TEXTURE_UNITS = 16;

    private static readonly uint[] mTextures = new uint[TEXTURE_UNITS];
    private static bool mIsOpen;
    private static int mActiveUnit;
    private static uint mProgram, mVertexArray, mFramebuffer;
    private static RenderState mState;
    private static bool mStateKnown, mInverted;
    private static (int X, int Y, int Width, int Height) mViewport;
    private static (int X, int Y, int Width, int Height)? mScissor;

    /// <summary>False without a window: then nothing is uploaded or drawn.</summary>
    public static bool IsReady => mIsOpen || Open();

    /// <summary>Grows with every window: what belongs to an earlier one is lost.</summary>
    public static int Context { get; private set; }

    /// <summary>The most samples that a pixel can have; see <see cref="Graphics.Samples"/>.</summary>
    public static int MaxSamples { get; private set; } = 1;
    /// <summary>The processor draws, for want of a graphics card; see <see cref="HostOptions.HasGraphicsCard"/>.</summary>
    public static bool IsSoftware { get; private set; }

    /// <summary>Draw calls since the frame began.</summary>
    public static int DrawCalls { get; private set; }

    /// <summary>What OpenGL complained about since the last question; 0 for nothing. Slow: for tests.</summary>
    public static uint Error => IsReady ? GL.GetError() : 0;

    public static void CountDrawCall()
    {
        DrawCalls++;
        GpuFences.Count();
    }

    public static void BeginFrame()
    {
        DrawCalls = 0;
        if (IsReady)
            GpuResource.DeleteFreed();
    }

    private static bool Open()
    {
        if (!Window.IsOpen)
            return false;
        GL.Load();
        mIsOpen = true;
        Context++;
        MaxSamples = GL.GetInteger(GL.MAX_SAMPLES);
        string renderer = Marshal.PtrToStringUTF8(GL.GetString(GL.RENDERER)) ?? "";
        bool isProcessor = renderer.Contains("llvmpipe") || renderer.Contains("softpipe");
        IsSoftware = !(Host.Current?.Options.HasGraphicsCard ?? !isProcessor);
        Forget();
        return true;
    }

    public static void Close()
    {
        mIsOpen = false;
        IsSoftware = false;
        GpuFences.Forget();
        MaxSamples = 1;
        Context++;
    }

    /// <summary>Takes nothing for granted any more: the window library has bound things of its own.</summary>
    public static void Forget()
    {
        if (!mIsOpen)
            return;
        Array.Fill(mTextures, uint.MaxValue);
        mActiveUnit = -1;
        mProgram = mVertexArray = uint.MaxValue;
        mFramebuffer = 0;
        GL.BindFramebuffer(GL.FRAMEBUFFER, 0);
        mStateKnown = false;
        mViewport = (-1, -1, -1, -1);
        mScissor = null;
        GL.Disable(GL.SCISSOR_TEST);
        GL.PixelStorei(GL.UNPACK_ALIGNMENT, 4);
        GL.PixelStorei(GL.PACK_ALIGNMENT, 4);
        VertexAttributes.SetMissing();
    }

    public static void UseProgram(uint program)
    {
        if (mProgram == program)
            return;
        GpuFences.EndLongPart();
        mProgram = program;
        GL.UseProgram(program);
    }

    public static void ForgetProgram(uint program)
    {
        if (mProgram == program)
            mProgram = uint.MaxValue;
    }

    public static void BindVertexArray(uint vertexArray)
    {
        if (mVertexArray == vertexArray)
            return;
        mVertexArray = vertexArray;
        GL.BindVertexArray(vertexArray);
    }

    public static void BindTexture(int unit, uint texture, uint target = GL.TEXTURE_2D)
    {
        // What is bound to be written has to lie on the active unit, also when it lay there before.
        bool isBound = mTextures[unit] == texture;
        if (isBound && unit != UPLOAD_UNIT)
            return;
        if (mActiveUnit != unit)
        {
            mActiveUnit = unit;
            GL.ActiveTexture(GL.TEXTURE0 + (uint)unit);
        }
        if (isBound)
            return;
        GpuFences.EndLongPart();
        mTextures[unit] = texture;
        GL.BindTexture(target, texture);
    }

    /// <summary>A name that OpenGL gives anew must not count as bound.</summary>
    public static void ForgetTexture(uint texture)
    {
        for (int i = 0; i < TEXTURE_UNITS; i++)
            if (mTextures[i] == texture)
                mTextures[i] = uint.MaxValue;
    }

    public static void ForgetVertexArray(uint vertexArray)
    {
        if (mVertexArray == vertexArray)
            mVertexArray = uint.MaxValue;
    }

    /// <summary>The one that is drawn into.</summary>
    public static uint Framebuffer => mFramebuffer;

    public static void DeleteFramebuffer(uint framebuffer)
    {
        if (mFramebuffer == framebuffer)
            BindFramebuffer(0);
        GL.DeleteFramebuffers(1, &framebuffer);
    }

    public static void BindFramebuffer(uint framebuffer)
    {
        if (mFramebuffer == framebuffer)
            return;
        GpuFences.EndPart();
        mFramebuffer = framebuffer;
        GL.BindFramebuffer(GL.FRAMEBUFFER, framebuffer);
    }

    /// <summary>Copies between framebuffers; the one that was bound stays bound.</summary>
    /// <param name="x">Where the part begins that is copied, and with <paramref name="y"/>.</param>
    /// <param name="toX">Where it goes.</param>
    public static void CopyFramebuffer(
        uint source, uint destination, int x, int y, int width, int height, uint what, int toX = 0, int toY = 0)
    {
        (int, int, int, int)? scissor = mScissor;
        SetScissor(null);
        GpuFences.EndPart();
        GL.BindFramebuffer(GL.READ_FRAMEBUFFER, source);
        GL.BindFramebuffer(GL.DRAW_FRAMEBUFFER, destination);
        GL.BlitFramebuffer(x, y, x + width, y + height, toX, toY, toX + width, toY + height, what, GL.NEAREST);
        GpuFences.Count();
        GpuFences.EndPart();
        GL.BindFramebuffer(GL.FRAMEBUFFER, mFramebuffer);
        SetScissor(scissor);
    }

    public static void ReadPixels(uint source, int width, int height, uint format, void* pixels)
    {
        GpuFences.EndPart();
        GL.BindFramebuffer(GL.READ_FRAMEBUFFER, source);
        GL.ReadPixels(0, 0, width, height, format, GL.UNSIGNED_BYTE, pixels);
        GL.BindFramebuffer(GL.FRAMEBUFFER, mFramebuffer);
    }

    public static void SetViewport(int x, int y, int width, int height)
    {
        if (mViewport == (x, y, width, height))
            return;
        mViewport = (x, y, width, height);
        GL.Viewport(x, y, width, height);
    }

    public static void SetScissor((int X, int Y, int Width, int Height)? area)
    {
        if (mScissor == area)
            return;
        if (area is { } a)
        {
            if (mScissor == null)
                GL.Enable(GL.SCISSOR_TEST);
            GL.Scissor(a.X, a.Y, Math.Max(0, a.Width), Math.Max(0, a.Height));
        }
        else
        {
            GL.Disable(GL.SCISSOR_TEST);
        }
        mScissor = area;
    }

    /// <param name="inverted">Fronts run the other way round: in a mirrored view, or on a mirrored object.</param>
    public static void SetState(in RenderState state, bool inverted)
    {
        if (!mStateKnown || mInverted != inverted)
            GL.FrontFace(inverted ? GL.CCW : GL.CW);
        mInverted = inverted;
        if (mStateKnown && mState == state)
            return;

        if (!mStateKnown || mState.Cull != state.Cull)
        {
            if (state.Cull == CullMode.Off)
                GL.Disable(GL.CULL_FACE);
            else
                GL.Enable(GL.CULL_FACE);
            if (state.Cull != CullMode.Off)
                GL.CullFace(state.Cull == CullMode.Front ? GL.FRONT : GL.BACK);
        }
        if (!mStateKnown || mState.Write != state.Write)
            GL.DepthMask(state.Write ? (byte)1 : (byte)0);
        if (!mStateKnown || mState.Test != state.Test)
            GL.DepthFunc((uint)state.Test);
        if (!mStateKnown || mState.UsesDepth != state.UsesDepth)
        {
            if (state.UsesDepth)
                GL.Enable(GL.DEPTH_TEST);
            else
                GL.Disable(GL.DEPTH_TEST);
        }
        if (!mStateKnown || mState.Blend != state.Blend)
            SetBlend(state.Blend);
        if (!mStateKnown || mState.Color != state.Color)
        {
            byte color = state.Color ? (byte)1 : (byte)0;
            GL.ColorMask(color, color, color, color);
        }
        if (!mStateKnown || mState.Offset != state.Offset)
        {
            if (state.Offset == 0)
                GL.Disable(GL.POLYGON_OFFSET_FILL);
            else
                GL.Enable(GL.POLYGON_OFFSET_FILL);
            GL.PolygonOffset(state.Offset, state.Offset);
        }
        mState = state;
        mStateKnown = true;
    }

    private static void SetBlend(BlendMode blend)
    {
        if (blend == BlendMode.Off)
        {
            GL.Disable(GL.BLEND);
            return;
        }
        const uint ZERO = 0, ONE = 1, SOURCE_ALPHA = 0x302, ONE_MINUS_SOURCE_ALPHA = 0x303, DESTINATION_COLOR = 0x306;
        (uint source, uint destination, uint sourceAlpha) = blend switch
        {
            BlendMode.Add => (SOURCE_ALPHA, ONE, ZERO),
            BlendMode.Multiply => (DESTINATION_COLOR, ZERO, ZERO),
            BlendMode.Premultiplied => (ONE, ONE_MINUS_SOURCE_ALPHA, ONE),
            _ => (SOURCE_ALPHA, ONE_MINUS_SOURCE_ALPHA, ONE),
        };
        GL.Enable(GL.BLEND);
        // The target's own alpha grows with what covers it, so that a texture drawn this way can be drawn on again.
        GL.BlendFuncSeparate(source, destination, sourceAlpha, sourceAlpha == ZERO ? ONE : ONE_MINUS_SOURCE_ALPHA);
    }

    public static void Clear(bool depth, bool color, Color background)
    {
        if (!depth && !color)
            return;
        SetState(RenderState.Default, mInverted);
        GL.ClearColor(background.R, background.G, background.B, background.A);
        // The stencil lies in the same memory: a processor would have to work around each of its bytes.
        GL.Clear((depth ? GL.DEPTH_BUFFER_BIT | GL.STENCIL_BUFFER_BIT : 0) | (color ? GL.COLOR_BUFFER_BIT : 0));
        GpuFences.Count();
    }
}
