using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Remembers the current state of OpenGL, so that only changes are sent to the driver. Other classes must not change
/// programs, textures, framebuffers or render states directly.
/// </summary>
internal static unsafe class Gpu
{
    /// <summary>The texture unit for changing textures, so that those for drawing stay bound to the other units.</summary>
    public const int UPLOAD_UNIT = 13;
    private const int TEXTURE_UNITS = 16;

    /// <summary>Stands for an object whose name isn't known, so that the next one is always bound.</summary>
    private const uint UNKNOWN = uint.MaxValue;

    /// <summary>The texture that is bound to each unit.</summary>
    private static readonly uint[] mTextures = new uint[TEXTURE_UNITS];
    private static bool mIsOpen;
    private static int mActiveUnit;
    private static uint mProgram, mVertexArray, mFramebuffer;
    private static RenderState mState;
    private static bool mIsStateKnown, mIsInverted;
    private static (int X, int Y, int Width, int Height) mViewport;
    private static (int X, int Y, int Width, int Height)? mScissor;

    /// <summary>
    /// True if there is a window. Without one, nothing is uploaded or drawn. The first access after the window was
    /// opened prepares OpenGL.
    /// </summary>
    public static bool IsReady => mIsOpen || TryOpen();

    /// <summary>Increases with every new window. GPU resources that belong to an earlier window are lost.</summary>
    public static int Context { get; private set; }

    /// <summary>
    /// The largest number of samples per pixel that the driver supports; see <see cref="Graphics.Samples"/>.
    /// </summary>
    public static int MaxSamples { get; private set; } = 1;
    /// <summary>
    /// True if the CPU renders, because there is no graphics card; see <see cref="HostOptions.HasGraphicsCard"/>.
    /// </summary>
    public static bool IsSoftware { get; private set; }

    /// <summary>Draw calls since the frame began.</summary>
    public static int DrawCalls { get; private set; }

    /// <summary>The OpenGL error since the last access; 0 if there was none. This is slow, so only tests use it.</summary>
    public static uint LastError => IsReady ? GL.GetError() : 0;

    public static void CountDrawCall()
    {
        DrawCalls++;
        GpuFences.CountCall();
    }

    public static void BeginFrame()
    {
        DrawCalls = 0;
        if (IsReady)
            GpuResource.DeleteFreed();
    }

    private static bool TryOpen()
    {
        if (!Window.IsOpen)
            return false;
        GL.Load();
        mIsOpen = true;
        Context++;
        MaxSamples = GL.GetInteger(GL.MAX_SAMPLES);
        string renderer = Marshal.PtrToStringUTF8(GL.GetString(GL.RENDERER)) ?? "";
        bool isSoftwareDriver = renderer.Contains("llvmpipe") || renderer.Contains("softpipe");
        bool? hasGraphicsCard = Host.Current?.Options.HasGraphicsCard;
        IsSoftware = hasGraphicsCard is null ? isSoftwareDriver : !hasGraphicsCard.Value;
        ForgetState();
        return true;
    }

    public static void Close()
    {
        mIsOpen = false;
        IsSoftware = false;
        GpuFences.Clear();
        MaxSamples = 1;
        Context++;
    }

    /// <summary>Discards the remembered state after the window library has changed it.</summary>
    public static void ForgetState()
    {
        if (!mIsOpen)
            return;
        Array.Fill(mTextures, UNKNOWN);
        mActiveUnit = -1;
        mProgram = UNKNOWN;
        mVertexArray = UNKNOWN;
        mFramebuffer = 0;
        GL.BindFramebuffer(GL.FRAMEBUFFER, 0);
        mIsStateKnown = false;
        mViewport = (-1, -1, -1, -1);
        mScissor = null;
        GL.Disable(GL.SCISSOR_TEST);
        GL.PixelStorei(GL.UNPACK_ALIGNMENT, 4);
        GL.PixelStorei(GL.PACK_ALIGNMENT, 4);
        VertexAttributes.SetDefaults();
    }

    public static void UseProgram(uint program)
    {
        if (mProgram == program)
            return;
        GpuFences.EndPartIfLong();
        mProgram = program;
        GL.UseProgram(program);
    }

    public static void ForgetProgram(uint program)
    {
        if (mProgram == program)
            mProgram = UNKNOWN;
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
        // A texture that will be changed must be on the active unit, even if it was already bound there.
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
        // A new part costs the least here, because the driver must check the textures now anyway.
        GpuFences.EndPartIfLong();
        mTextures[unit] = texture;
        GL.BindTexture(target, texture);
    }

    /// <summary>
    /// Call this after deleting a texture. OpenGL may use its name for a new texture, which isn't bound yet.
    /// </summary>
    public static void ForgetTexture(uint texture)
    {
        for (int i = 0; i < TEXTURE_UNITS; i++)
            if (mTextures[i] == texture)
                mTextures[i] = UNKNOWN;
    }

    public static void ForgetVertexArray(uint vertexArray)
    {
        if (mVertexArray == vertexArray)
            mVertexArray = UNKNOWN;
    }

    /// <summary>The framebuffer that is currently drawn to.</summary>
    public static uint Framebuffer => mFramebuffer;

    /// <summary>Deletes a framebuffer. Ignores 0, which stands for none.</summary>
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

    /// <summary>Copies a rectangle from one framebuffer to another. The current framebuffer stays bound.</summary>
    /// <param name="x">The left edge of the rectangle in the source; <paramref name="y"/> is its lower edge.</param>
    /// <param name="toX">
    /// The left edge of the rectangle in the destination; <paramref name="toY"/> is its lower edge.
    /// </param>
    public static void CopyFramebuffer(
        uint source, uint destination, int x, int y, int width, int height, uint bufferBits, int toX = 0, int toY = 0)
    {
        // The driver ends the current part of the frame whenever another framebuffer is drawn to: before and after the
        // copy.
        (int, int, int, int)? scissor = mScissor;
        SetScissor(null);
        GpuFences.EndPart();
        GL.BindFramebuffer(GL.READ_FRAMEBUFFER, source);
        GL.BindFramebuffer(GL.DRAW_FRAMEBUFFER, destination);
        GL.BlitFramebuffer(x, y, x + width, y + height, toX, toY, toX + width, toY + height, bufferBits, GL.NEAREST);
        GpuFences.CountCall();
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

    /// <param name="inverted">
    /// True if the corners of front faces are in counterclockwise order, because the view or the object is mirrored.
    /// </param>
    public static void SetState(in RenderState state, bool inverted)
    {
        if (!mIsStateKnown || mIsInverted != inverted)
            GL.FrontFace(inverted ? GL.CCW : GL.CW);
        mIsInverted = inverted;
        if (mIsStateKnown && mState == state)
            return;

        if (!mIsStateKnown || mState.Cull != state.Cull)
        {
            if (state.Cull == CullMode.Off)
            {
                GL.Disable(GL.CULL_FACE);
            }
            else
            {
                GL.Enable(GL.CULL_FACE);
                GL.CullFace(state.Cull == CullMode.Front ? GL.FRONT : GL.BACK);
            }
        }
        if (!mIsStateKnown || mState.WritesDepth != state.WritesDepth)
            GL.DepthMask(state.WritesDepth ? (byte)1 : (byte)0);
        if (!mIsStateKnown || mState.Test != state.Test)
            GL.DepthFunc((uint)state.Test);
        if (!mIsStateKnown || mState.UsesDepth != state.UsesDepth)
        {
            if (state.UsesDepth)
                GL.Enable(GL.DEPTH_TEST);
            else
                GL.Disable(GL.DEPTH_TEST);
        }
        if (!mIsStateKnown || mState.Blend != state.Blend)
            SetBlend(state.Blend);
        if (!mIsStateKnown || mState.WritesColor != state.WritesColor)
        {
            byte color = state.WritesColor ? (byte)1 : (byte)0;
            GL.ColorMask(color, color, color, color);
        }
        if (!mIsStateKnown || mState.DepthOffset != state.DepthOffset)
        {
            if (state.DepthOffset == 0)
                GL.Disable(GL.POLYGON_OFFSET_FILL);
            else
                GL.Enable(GL.POLYGON_OFFSET_FILL);
            GL.PolygonOffset(state.DepthOffset, state.DepthOffset);
        }
        mState = state;
        mIsStateKnown = true;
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
        // Increase the target's alpha where something covers it, so that the target can be drawn over another image
        // afterwards.
        GL.BlendFuncSeparate(source, destination, sourceAlpha, sourceAlpha == ZERO ? ONE : ONE_MINUS_SOURCE_ALPHA);
    }

    public static void Clear(bool depth, bool color, Color background)
    {
        if (!depth && !color)
            return;
        // Clearing has no effect on buffers that the current state doesn't write, so restore the default.
        SetState(RenderState.Default, mIsInverted);
        GL.ClearColor(background.R, background.G, background.B, background.A);
        // Clear the stencil buffer as well. It shares its memory with the depth buffer, and software rendering would
        // have to skip each of its bytes.
        uint depthBits = depth ? GL.DEPTH_BUFFER_BIT | GL.STENCIL_BUFFER_BIT : 0;
        uint colorBits = color ? GL.COLOR_BUFFER_BIT : 0;
        GL.Clear(depthBits | colorBits);
        GpuFences.CountCall();
    }
}
