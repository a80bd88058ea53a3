using System.Globalization;
using System.Text;
using System.Text.RegularExpressions;

namespace Engine;

/// <summary>
/// One compiled variant of a pass. It remembers the values that were sent last, so that only changes are sent.
/// </summary>
internal sealed unsafe partial class ShaderProgram : GpuResource
{
    /// <summary>Texture units for data of the engine itself: the shadow map, the objects and the bones.</summary>
    public const int SHADOW_UNIT = 12, OBJECTS_UNIT = 14, BONES_UNIT = 15;

    public const uint CAMERA_BLOCK = 0;

    /// <summary>
    /// The line numbers of each file start at a different multiple of this value. Some drivers report only the line of
    /// an error, so the line must also identify the file.
    /// </summary>
    private const int LINES_PER_FILE = 10000;
    /// <summary>
    /// The first line number for include files of the engine, which is higher than those of all other files.
    /// </summary>
    private const int FIRST_ENGINE_LINE = 100 * LINES_PER_FILE;

    private const string TEXEL_SIZE = "_TexelSize";

    private static readonly int mLightMapId = PropertyIds.GetId("_LightMap");

    private readonly uint mName;
    private readonly int mFirstObjectLocation, mLayerLocation, mSunsLocation;
    private readonly Value[] mValues;
    private readonly Sampler[] mSamplers;
    private Material? mMaterial;
    private int mMaterialVersion, mGlobalVersion;
    private bool mReadsShadows;
    private Suns mLastSuns;

    private ShaderProgram(uint name, ShaderSource source)
    {
        mName = name;
        Gpu.UseProgram(name);
        mFirstObjectLocation = GetLocation("_FirstObject");
        mLayerLocation = GetLocation("_Layer");
        mSunsLocation = GetLocation("_Suns");
        fixed (byte* block = GL.ToCString("EngineCamera"))
        {
            uint index = GL.GetUniformBlockIndex(name, block);
            if (index != GL.INVALID_INDEX)
                GL.UniformBlockBinding(name, index, CAMERA_BLOCK);
        }
        (mValues, mSamplers) = FindUniforms(source);
    }

    /// <summary>The number of programs that were compiled so far.</summary>
    public static int Count { get; private set; }

    /// <summary>Compiles a variant of a pass. Returns null and logs the driver's message if it doesn't compile.</summary>
    public static ShaderProgram? Compile(ShaderSource source, int passIndex, uint variant)
    {
        Count++;
        PassSource pass = source.Passes[passIndex];
        IEnumerable<string> keywords = source.Keywords.Where((_, i) => (variant & 1u << i) != 0);
        string defines = ShaderFeatures.GetDefines(variant) + string.Concat(keywords.Select(k => $"#define {k} 1\n"));
        string vertex = BuildStage(source, pass.Vertex!, isVertex: true, defines);
        string fragment = BuildStage(source, pass.Fragment!, isVertex: false, defines);
        uint program = 0;
        // Software rendering is faster if the vertex stage passes on all uniform values, so try such a version first. If it
        // doesn't compile, use the original text.
        if (Gpu.IsSoftware)
            program = Link(source, pass, UniformForwarder.ForwardUniforms(vertex, fragment), logs: false);
        if (program == 0)
            program = Link(source, pass, (vertex, fragment), logs: true);
        return program == 0 ? null : new ShaderProgram(program, source);
    }

    /// <returns>The OpenGL name of the program; 0 if it doesn't compile.</returns>
    private static uint Link(ShaderSource source, PassSource pass, (string Vertex, string Fragment) texts, bool logs)
    {
        uint vertex = CompileStage(source, pass.Vertex!, GL.VERTEX_SHADER, texts.Vertex, logs);
        uint fragment = CompileStage(source, pass.Fragment!, GL.FRAGMENT_SHADER, texts.Fragment, logs);
        if (vertex == 0 || fragment == 0)
        {
            // One of the two may exist. The other one is 0, which OpenGL ignores.
            GL.DeleteShader(vertex);
            GL.DeleteShader(fragment);
            return 0;
        }

        uint program = GL.CreateProgram();
        GL.AttachShader(program, vertex);
        GL.AttachShader(program, fragment);
        foreach ((string attribute, uint location) in VertexAttributes.Names)
            fixed (byte* text = GL.ToCString(attribute))
                GL.BindAttribLocation(program, location, text);
        GL.LinkProgram(program);
        GL.DeleteShader(vertex);
        GL.DeleteShader(fragment);

        int linked;
        GL.GetProgramiv(program, GL.LINK_STATUS, &linked);
        if (linked != 0)
            return program;
        if (logs)
            LogErrors(source, pass.Vertex!, program, GL.GetProgramiv, GL.GetProgramInfoLog);
        GL.DeleteProgram(program);
        return 0;
    }

    /// <summary>
    /// Makes this the current program, and sends changed values of the material and changed global values.
    /// </summary>
    /// <param name="mainTexture">Replaces the material's "_MainTex"; null keeps it.</param>
    public void Use(Material material, Texture? mainTexture, Texture? lightMap)
    {
        Gpu.UseProgram(mName);
        if (mReadsShadows)
            ShadowMap.PrepareForReading();
        int materialVersion = material.Version, globalVersion = Graphics.Globals.Version;
        bool hasSentValues = ReferenceEquals(mMaterial, material)
            && mMaterialVersion == materialVersion && mGlobalVersion == globalVersion;
        if (!hasSentValues)
        {
            mMaterial = material;
            mMaterialVersion = materialVersion;
            mGlobalVersion = globalVersion;
            foreach (ref Value value in mValues.AsSpan())
                value.Set(material);
        }
        for (int i = 0; i < mSamplers.Length; i++)
        {
            ref Sampler sampler = ref mSamplers[i];
            Texture texture = FindTexture(sampler, material, mainTexture, lightMap);
            Gpu.BindTexture(i, texture.Upload());
            if (sampler.TexelSize.Location >= 0)
                sampler.TexelSize.Set(GetTexelSize(texture));
        }
    }

    /// <summary>
    /// Finds the texture for a sampler: the one for this draw call or the material's own, or else the global one, or
    /// else the sampler's default.
    /// </summary>
    private static Texture FindTexture(in Sampler sampler, Material material, Texture? mainTexture, Texture? lightMap)
    {
        Texture? texture;
        if (sampler.Property == PropertyIds.MainTexture && mainTexture != null)
            texture = mainTexture;
        else if (sampler.Property == mLightMapId)
            texture = lightMap;
        else
            texture = material.GetTexture(sampler.Property);

        if (texture == null)
            texture = Graphics.Globals.GetTexture(sampler.Property);
        return texture == null ? sampler.Missing : texture;
    }

    private static Vector4 GetTexelSize(Texture t) => new(1f / t.Width, 1f / t.Height, t.Width, t.Height);

    /// <summary>
    /// Sends the values that all objects of the next draw call share: the index of the first object in the list of all
    /// objects, their layer, and the lights that shine on them.
    /// </summary>
    public void SetObjectValues(int firstObject, int layer, in Suns suns)
    {
        if (mFirstObjectLocation >= 0)
            GL.Uniform1i(mFirstObjectLocation, firstObject);
        if (mLayerLocation >= 0)
            GL.Uniform1i(mLayerLocation, layer);
        if (mSunsLocation < 0 || mLastSuns == suns)
            return;
        mLastSuns = suns;
        fixed (Suns* start = &suns)
            GL.Uniform4fv(mSunsLocation, 4, (float*)start);
    }

    private static uint CompileStage(ShaderSource source, ShaderCode code, uint stage, string text, bool logs)
    {
        uint shader = GL.CreateShader(stage);
        fixed (byte* start = GL.ToCString(text))
        {
            byte* p = start;
            GL.ShaderSource(shader, 1, &p, null);
        }
        GL.CompileShader(shader);
        int compiled;
        GL.GetShaderiv(shader, GL.COMPILE_STATUS, &compiled);
        if (compiled != 0)
            return shader;
        if (logs)
            LogErrors(source, code, shader, GL.GetShaderiv, GL.GetShaderInfoLog);
        GL.DeleteShader(shader);
        return 0;
    }

    private static string BuildStage(ShaderSource source, ShaderCode code, bool isVertex, string defines)
    {
        var text = new StringBuilder("#version 330 core\n");
        text.Append(isVertex ? "#define VERTEX 1\n#define varying out\n" : "#define FRAGMENT 1\n#define varying in\n");
        text.Append(defines);
        // With this symbol, shaders can leave out details that are hardly visible if the CPU renders.
        if (Gpu.IsSoftware)
            text.Append("#define PROCESSOR 1\n");
        foreach (ShaderProperty property in source.Properties)
            text.Append(GetDeclaration(property)).Append('\n');
        foreach (ShaderCode shared in source.Shared)
            AppendCode(text, source, shared);
        AppendCode(text, source, code);
        return text.ToString();
    }

    private static string GetDeclaration(ShaderProperty property) => property.Kind switch
    {
        PropertyKind.Float => $"uniform float {property.Name};",
        PropertyKind.Texture =>
            $"uniform sampler2D {property.Name}; uniform vec4 {property.Name}_ST, {property.Name}_TexelSize;",
        _ => $"uniform vec4 {property.Name};",
    };

    /// <summary>
    /// Appends the code of a section. The lines get the same numbers as in the file, so that error messages of the
    /// driver are correct.
    /// </summary>
    private static void AppendCode(StringBuilder text, ShaderSource source, ShaderCode code)
    {
        // This number says both the file and the line. LogErrors separates them again.
        int line = source.Files.IndexOf(code.File) * LINES_PER_FILE + code.FirstLine;
        text.Append(CultureInfo.InvariantCulture, $"#line {line}\n");
        foreach (string codeLine in code.Text.Split('\n'))
        {
            line++;
            Match include = IncludePattern().Match(codeLine);
            if (include.Success)
                AppendInclude(text, include.Groups[1].Value, line);
            else
                text.Append(codeLine).Append('\n');
        }
    }

    /// <summary>Appends an include file of the engine, which is compiled only once per program.</summary>
    private static void AppendInclude(StringBuilder text, string name, int nextLine)
    {
        string guard = "HAS_" + name.ToUpperInvariant();
        text.Append(CultureInfo.InvariantCulture, $"#ifndef {guard}\n#define {guard}\n#line {FIRST_ENGINE_LINE}\n");
        text.Append(EmbeddedShaders.GetInclude(name) ?? $"#error there is no \"{name}\" to include");
        text.Append(CultureInfo.InvariantCulture, $"\n#endif\n#line {nextLine}\n");
    }

    private static void LogErrors(ShaderSource source, ShaderCode code, uint name,
        delegate* unmanaged<uint, uint, int*, void> getLength, delegate* unmanaged<uint, int, int*, byte*, void> getLog)
    {
        int length;
        getLength(name, GL.INFO_LOG_LENGTH, &length);
        var log = new byte[Math.Max(length, 1)];
        fixed (byte* start = log)
            getLog(name, log.Length, &length, start);
        string message = Encoding.UTF8.GetString(log, 0, length).Trim();
        // Drivers write the line as "0:12(5)", "0(12)" or "0:12:". If the error has no line, or is in an include file of the
        // engine, report the start of the section instead.
        string file = code.File;
        int line = code.FirstLine;
        Match match = LineNumberPattern().Match(message);
        int reportedLine = match.Success ? int.Parse(match.Groups[1].ValueSpan) : FIRST_ENGINE_LINE;
        // AppendCode has numbered the lines so that the number also says the file. Include files have the highest numbers.
        if (reportedLine < FIRST_ENGINE_LINE)
        {
            file = source.Files[reportedLine / LINES_PER_FILE];
            line = reportedLine % LINES_PER_FILE;
        }
        Log.Error($"{file} (line {line}): shader \"{source.Name}\" doesn't compile:\n{message}");
    }

    /// <summary>
    /// Finds the values and textures that <see cref="Use"/> must set, and assigns a texture unit to each texture.
    /// </summary>
    private (Value[], Sampler[]) FindUniforms(ShaderSource source)
    {
        const int MAX_NAME_LENGTH = 256;

        int count;
        GL.GetProgramiv(mName, GL.ACTIVE_UNIFORMS, &count);
        var values = new List<Value>();
        var samplers = new List<Sampler>();
        byte* text = stackalloc byte[MAX_NAME_LENGTH];
        for (uint i = 0; i < count; i++)
        {
            int length, size;
            uint type;
            GL.GetActiveUniform(mName, i, MAX_NAME_LENGTH, &length, &size, &type, text);
            string name = Encoding.UTF8.GetString(text, length);
            int location = GetLocation(name);
            // Members of the camera's block have no location. SetObjectValues sets the next three, and the size of a texture
            // belongs to its sampler.
            if (location < 0 || location == mFirstObjectLocation || location == mLayerLocation || location == mSunsLocation)
                continue;
            if (name.EndsWith(TEXEL_SIZE, StringComparison.Ordinal))
                continue;

            if (type == GL.SAMPLER_BUFFER)
            {
                GL.Uniform1i(location, name == "_Bones" ? BONES_UNIT : OBJECTS_UNIT);
            }
            else if (type == GL.SAMPLER_2D_SHADOW)
            {
                mReadsShadows = true;
                GL.Uniform1i(location, SHADOW_UNIT);
            }
            else if (type == GL.SAMPLER_2D)
            {
                GL.Uniform1i(location, samplers.Count);
                var texelSize = new Value(GetLocation(name + TEXEL_SIZE), GL.FLOAT_VEC4, property: -1);
                samplers.Add(new Sampler(PropertyIds.GetId(name), GetDefaultTexture(source, name), texelSize));
            }
            else
            {
                Vector4? declared = source.Properties.Find(p => p.Name == name)?.Value;
                values.Add(new Value(location, type, PropertyIds.GetId(name), declared));
            }
        }
        return ([.. values], [.. samplers]);
    }

    private static Texture GetDefaultTexture(ShaderSource source, string name) =>
        source.Properties.Find(p => p.Name == name)?.Texture switch
        {
            "black" => Texture.Black,
            "bump" => Texture.Bump,
            _ => Texture.White,
        };

    protected override void Delete()
    {
        Gpu.ForgetProgram(mName);
        GL.DeleteProgram(mName);
    }

    private int GetLocation(string name)
    {
        fixed (byte* text = GL.ToCString(name))
            return GL.GetUniformLocation(mName, text);
    }

    [GeneratedRegex("^\\s*#include\\s+\"(\\w+)\"")]
    private static partial Regex IncludePattern();

    // Finds the 12 in "0:12(5): error", "0(12) : error" or "ERROR: 0:12: ".
    [GeneratedRegex(@"\b0[:(](\d+)")]
    private static partial Regex LineNumberPattern();

    /// <summary>A texture that the program reads.</summary>
    /// <param name="missing">The texture that is used if neither the material nor the global values have one.</param>
    private struct Sampler(int property, Texture missing, Value texelSize)
    {
        public readonly int Property = property;
        public readonly Texture Missing = missing;
        public Value TexelSize = texelSize;
    }

    /// <summary>A uniform value of the program. Numbers are only sent after a change.</summary>
    /// <param name="missing">
    /// The value that this shader declares. It applies if the material belongs to another shader and has no such value.
    /// Null if this shader doesn't declare the value; the global value applies then.
    /// </param>
    private struct Value(int location, uint type, int property, Vector4? missing = null)
    {
        private Vector4 mLast;
        private bool mIsSet;

        public readonly int Location => location;

        public void Set(Material material)
        {
            if (type == GL.FLOAT_MAT4)
                SetMatrix(Graphics.Globals.GetMatrix(property));
            else if (material.TryGetValue(property, out Vector4 value))
                Set(value);
            else
                Set(missing ?? Graphics.Globals.GetValue(property));
        }

        public void Set(Vector4 value)
        {
            if (mIsSet && mLast == value)
                return;
            mIsSet = true;
            mLast = value;
            switch (type)
            {
                case GL.FLOAT: GL.Uniform1f(location, value.X); break;
                case GL.FLOAT_VEC2: GL.Uniform2f(location, value.X, value.Y); break;
                case GL.FLOAT_VEC3: GL.Uniform3f(location, value.X, value.Y, value.Z); break;
                case GL.FLOAT_VEC4: GL.Uniform4f(location, value.X, value.Y, value.Z, value.W); break;
                default: GL.Uniform1i(location, (int)value.X); break;
            }
        }

        private readonly void SetMatrix(Matrix4x4 matrix)
        {
            const byte DONT_TRANSPOSE = 0;
            GL.UniformMatrix4fv(location, 1, DONT_TRANSPOSE, &matrix.M11);
        }
    }
}
