/*
 * Holds OpenGL constants and a table of raw function pointers, which Load fills by reflection.
 * Load takes a lookup function from GetFunctionFinder, asks it for "gl" plus each field's name,
 * and stores the address in that field. The lookup depends on the platform: macOS reads exports of
 * the system framework, while Windows and Linux ask the driver's own lookup function first and
 * fall back to the library's exports. Until Load has run, the pointers are null and calling one
 * crashes, so it must come before any other OpenGL work, GetInteger included.
 */
using System.Reflection;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The OpenGL 3.3 functions that the renderer calls. Each field has the name of its function without "gl". They are
/// called directly, because the window library keeps a state of its own for drawing, which would get in the way.
/// </summary>
internal static unsafe class GL
{
    /// <summary>
    /// These are bit flags, so one Clear call can take several: depth and colour together are
    /// 0x4100. The constants here must stay const, because that is how Load tells them from
    /// functions.
    /// </summary>
    public const uint DEPTH_BUFFER_BIT = 0x100, STENCIL_BUFFER_BIT = 0x400, COLOR_BUFFER_BIT = 0x4000;
    public const uint NONE = 0, LINES = 1, TRIANGLES = 4;
    public const uint FRONT = 0x404, BACK = 0x405;
    public const uint CW = 0x900, CCW = 0x901;
    public const uint CULL_FACE = 0xB44, DEPTH_TEST = 0xB71, BLEND = 0xBE2, SCISSOR_TEST = 0xC11;
    public const uint POLYGON_OFFSET_FILL = 0x8037;
    public const uint UNPACK_ALIGNMENT = 0xCF5, PACK_ALIGNMENT = 0xD05, MAX_SAMPLES = 0x8D57, RENDERER = 0x1F01;
    /// <summary>
    /// Texture units are numbered upwards from TEXTURE0, so ActiveTexture selects unit 3 with
    /// 0x84C3.
    /// </summary>
    public const uint TEXTURE_2D = 0xDE1, TEXTURE_BUFFER = 0x8C2A, TEXTURE0 = 0x84C0;
    public const uint TEXTURE_MAG_FILTER = 0x2800, TEXTURE_MIN_FILTER = 0x2801;
    public const uint TEXTURE_WRAP_S = 0x2802, TEXTURE_WRAP_T = 0x2803;
    public const uint TEXTURE_COMPARE_MODE = 0x884C, COMPARE_REF_TO_TEXTURE = 0x884E;
    public const uint NEAREST = 0x2600, LINEAR = 0x2601, LINEAR_MIPMAP_NEAREST = 0x2701, LINEAR_MIPMAP_LINEAR = 0x2703;
    public const uint REPEAT = 0x2901, CLAMP_TO_EDGE = 0x812F;
    public const uint UNSIGNED_BYTE = 0x1401, UNSIGNED_SHORT = 0x1403, INT = 0x1404, UNSIGNED_INT = 0x1405;
    public const uint FLOAT = 0x1406, HALF_FLOAT = 0x140B;
    public const uint UNSIGNED_INT_24_8 = 0x84FA;
    public const uint RGBA = 0x1908, BGRA = 0x80E1, RGBA8 = 0x8058, RGBA16F = 0x881A, RGBA32F = 0x8814;
    public const uint DEPTH_STENCIL = 0x84F9, DEPTH24_STENCIL8 = 0x88F0;
    public const uint DEPTH_COMPONENT = 0x1902, DEPTH_COMPONENT16 = 0x81A5, DEPTH_ATTACHMENT = 0x8D00;
    public const uint ARRAY_BUFFER = 0x8892, ELEMENT_ARRAY_BUFFER = 0x8893, UNIFORM_BUFFER = 0x8A11;
    public const uint STREAM_DRAW = 0x88E0, STATIC_DRAW = 0x88E4;
    public const uint FRAGMENT_SHADER = 0x8B30, VERTEX_SHADER = 0x8B31;
    public const uint COMPILE_STATUS = 0x8B81, LINK_STATUS = 0x8B82, INFO_LOG_LENGTH = 0x8B84, ACTIVE_UNIFORMS = 0x8B86;
    public const uint FLOAT_VEC2 = 0x8B50, FLOAT_VEC3 = 0x8B51, FLOAT_VEC4 = 0x8B52, FLOAT_MAT4 = 0x8B5C;
    public const uint SAMPLER_2D = 0x8B5E, SAMPLER_2D_SHADOW = 0x8B62, SAMPLER_BUFFER = 0x8DC2;
    public const uint FRAMEBUFFER = 0x8D40, READ_FRAMEBUFFER = 0x8CA8, DRAW_FRAMEBUFFER = 0x8CA9, RENDERBUFFER = 0x8D41;
    public const uint COLOR_ATTACHMENT0 = 0x8CE0, DEPTH_STENCIL_ATTACHMENT = 0x821A, FRAMEBUFFER_COMPLETE = 0x8CD5;
    /// <summary>
    /// INVALID_INDEX is what GetUniformBlockIndex returns for a block that the program doesn't use.
    /// </summary>
    public const uint INVALID_INDEX = 0xFFFFFFFF, SYNC_GPU_COMMANDS_COMPLETE = 0x9117;

    /// <summary>
    /// Load finds a function only by its field's name, and nothing checks the signature. A wrong
    /// parameter type or order still compiles and loads, but corrupts the call. A new function
    /// needs just a public static field here.
    /// </summary>
    public static delegate* unmanaged<uint> GetError;
    public static delegate* unmanaged<uint, int*, void> GetIntegerv;
    public static delegate* unmanaged<uint, nint> GetString;
    public static delegate* unmanaged<void> Flush, Finish;
    public static delegate* unmanaged<uint, uint, nint> FenceSync;
    public static delegate* unmanaged<nint, void> DeleteSync;
    public static delegate* unmanaged<uint, void> Enable, Disable, DepthFunc, CullFace, FrontFace, Clear;
    /// <summary>
    /// OpenGL's booleans are one byte wide, so they are passed as byte, 0 or 1.
    /// </summary>
    public static delegate* unmanaged<byte, void> DepthMask;
    public static delegate* unmanaged<byte, byte, byte, byte, void> ColorMask;
    public static delegate* unmanaged<int, int, int, int, void> Viewport, Scissor;
    public static delegate* unmanaged<float, float, float, float, void> ClearColor;
    public static delegate* unmanaged<uint, uint, uint, uint, void> BlendFuncSeparate;
    public static delegate* unmanaged<float, float, void> PolygonOffset;
    public static delegate* unmanaged<uint, int, void> PixelStorei;
    public static delegate* unmanaged<int, int, int, int, uint, uint, void*, void> ReadPixels;

    /// <summary>
    /// Names that share a declaration are still separate fields, and each gets its own address. The
    /// first argument is the number of names at the pointer.
    /// </summary>
    public static delegate* unmanaged<int, uint*, void> GenTextures, DeleteTextures, GenBuffers, DeleteBuffers;
    public static delegate* unmanaged<int, uint*, void> GenVertexArrays, DeleteVertexArrays;
    public static delegate* unmanaged<int, uint*, void> GenFramebuffers, DeleteFramebuffers;
    public static delegate* unmanaged<int, uint*, void> GenRenderbuffers, DeleteRenderbuffers;

    public static delegate* unmanaged<uint, void> ActiveTexture, GenerateMipmap;
    public static delegate* unmanaged<uint, uint, void> BindTexture;
    /// <summary>
    /// The internal format, the third argument, is signed in OpenGL, unlike the format and type
    /// near the end. With a null pointer and no unpack buffer bound, memory is allocated but not
    /// filled.
    /// </summary>
    public static delegate* unmanaged<uint, int, int, int, int, int, uint, uint, void*, void> TexImage2D;
    public static delegate* unmanaged<uint, int, int, int, int, int, uint, uint, void*, void> TexSubImage2D;
    public static delegate* unmanaged<uint, uint, int, void> TexParameteri;
    public static delegate* unmanaged<uint, uint, uint, void> TexBuffer;

    public static delegate* unmanaged<uint, uint, void> BindBuffer;
    public static delegate* unmanaged<uint, uint, uint, void> BindBufferBase;
    /// <summary>
    /// Sizes and offsets of buffers are as wide as a pointer, hence nint.
    /// </summary>
    public static delegate* unmanaged<uint, nint, void*, uint, void> BufferData;
    public static delegate* unmanaged<uint, nint, nint, void*, void> BufferSubData;
    public static delegate* unmanaged<uint, void> BindVertexArray, EnableVertexAttribArray, DisableVertexAttribArray;
    public static delegate* unmanaged<uint, int, uint, byte, int, nint, void> VertexAttribPointer;
    public static delegate* unmanaged<uint, int, uint, int, nint, void> VertexAttribIPointer;
    public static delegate* unmanaged<uint, float, float, float, float, void> VertexAttrib4f;
    public static delegate* unmanaged<uint, int, int, int, int, void> VertexAttribI4i;

    public static delegate* unmanaged<uint, uint> CreateShader;
    /// <summary>
    /// The third argument points to the lengths of the strings; if it is null, each string must end
    /// with a zero.
    /// </summary>
    public static delegate* unmanaged<uint, int, byte**, int*, void> ShaderSource;
    public static delegate* unmanaged<uint, void> CompileShader, DeleteShader, LinkProgram, DeleteProgram, UseProgram;
    public static delegate* unmanaged<uint, uint, int*, void> GetShaderiv, GetProgramiv;
    public static delegate* unmanaged<uint, int, int*, byte*, void> GetShaderInfoLog, GetProgramInfoLog;
    public static delegate* unmanaged<uint> CreateProgram;
    public static delegate* unmanaged<uint, uint, void> AttachShader;
    public static delegate* unmanaged<uint, uint, byte*, void> BindAttribLocation;
    public static delegate* unmanaged<uint, uint, int, int*, int*, uint*, byte*, void> GetActiveUniform;
    /// <summary>
    /// Returns -1 for a name that isn't an active uniform, and the Uniform functions silently
    /// ignore that location.
    /// </summary>
    public static delegate* unmanaged<uint, byte*, int> GetUniformLocation;
    public static delegate* unmanaged<uint, byte*, uint> GetUniformBlockIndex;
    public static delegate* unmanaged<uint, uint, uint, void> UniformBlockBinding;
    public static delegate* unmanaged<int, int, void> Uniform1i;
    public static delegate* unmanaged<int, float, void> Uniform1f;
    public static delegate* unmanaged<int, float, float, void> Uniform2f;
    public static delegate* unmanaged<int, float, float, float, void> Uniform3f;
    public static delegate* unmanaged<int, float, float, float, float, void> Uniform4f;
    public static delegate* unmanaged<int, int, float*, void> Uniform4fv;
    public static delegate* unmanaged<int, int, byte, float*, void> UniformMatrix4fv;

    public static delegate* unmanaged<uint, int, uint, nint, int, void> DrawElementsInstanced;
    /// <summary>
    /// Takes an array of index counts and an array of byte offsets into the bound index buffer, so
    /// one call draws many separate ranges.
    /// </summary>
    public static delegate* unmanaged<uint, int*, uint, nint*, int, void> MultiDrawElements;

    public static delegate* unmanaged<uint, uint, void> BindFramebuffer, BindRenderbuffer;
    public static delegate* unmanaged<uint, uint, uint, uint, int, void> FramebufferTexture2D;
    public static delegate* unmanaged<uint, uint, uint, uint, void> FramebufferRenderbuffer;
    public static delegate* unmanaged<uint, uint> CheckFramebufferStatus;
    public static delegate* unmanaged<uint, void> DrawBuffer, ReadBuffer;
    public static delegate* unmanaged<int, int, int, int, int, int, int, int, uint, uint, void> BlitFramebuffer;
    public static delegate* unmanaged<uint, int, uint, int, int, void> RenderbufferStorageMultisample;

    /// <summary>Loads all functions from the driver. The window's OpenGL context must be current.</summary>
    public static void Load()
    {
        Func<string, nint> find = GetFunctionFinder();
        foreach (FieldInfo field in typeof(GL).GetFields(BindingFlags.Public | BindingFlags.Static))
        {
            // Constants are static fields to reflection too, but they have no address to load and
            // can't be set.
            if (field.IsLiteral)
                continue;
            nint call = find("gl" + field.Name);
            // Stops at the first missing function, so a driver that is too old fails at loading
            // and not at some later call through null.
            if (call == 0)
                throw new PlatformNotSupportedException($"The driver has no gl{field.Name}; OpenGL 3.3 is needed.");
            // Reflection accepts a plain nint for a field that holds a function pointer.
            field.SetValue(null, call);
        }
    }

    private static Func<string, nint> GetFunctionFinder()
    {
        // The framework exports the functions by name, so no lookup through the driver is needed.
        if (OperatingSystem.IsMacOS())
            return GetExportFinder("/System/Library/Frameworks/OpenGL.framework/OpenGL");

        // The library on Windows exports only the oldest functions, and wglGetProcAddress returns the others. On Linux,
        // glXGetProcAddressARB returns all of them.
        (string library, string finder) = OperatingSystem.IsWindows()
            ? ("opengl32.dll", "wglGetProcAddress")
            : ("libGL.so.1", "glXGetProcAddressARB");
        // Serves twice: to find the lookup function itself, and as the fallback for names that the
        // lookup doesn't return.
        Func<string, nint> exports = GetExportFinder(library);
        var getAddress = (delegate* unmanaged<byte*, nint>)exports(finder);
        return name =>
        {
            // The array must stay pinned during the call, or the garbage collector could move the
            // text.
            fixed (byte* text = ToCString(name))
            {
                nint call = getAddress(text);
                // For the oldest functions, Windows returns a number from -1 to 3 instead of an address.
                bool isAddress = call is < -1 or > 3;
                // On Windows, glClear takes the export and glGenBuffers the returned address. High
                // addresses are negative as nint, but below -1, so they pass. If the export is
                // missing too, the result is 0 and Load throws.
                return isAddress ? call : exports(name);
            }
        };
    }

    private static Func<string, nint> GetExportFinder(string library)
    {
        // Throws if the library can't be loaded. The handle is never freed, since the addresses in
        // the fields point into the library.
        nint handle = NativeLibrary.Load(library);
        return name => NativeLibrary.TryGetExport(handle, name, out nint call) ? call : 0;
    }

    /// <summary>Converts a string to UTF-8 with a zero at the end, as C functions expect it.</summary>
    public static byte[] ToCString(string text) => System.Text.Encoding.UTF8.GetBytes(text + '\0');

    /// <summary>
    /// Only for names with a single value, such as MAX_SAMPLES: OpenGL would write several values
    /// past the end of the local variable.
    /// </summary>
    public static int GetInteger(uint name)
    {
        // Stays 0 if OpenGL rejects the name, because a failed query writes nothing.
        int value = 0;
        GetIntegerv(name, &value);
        return value;
    }
}
