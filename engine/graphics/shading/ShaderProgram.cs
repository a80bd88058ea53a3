using System.Globalization;
using System.Text;
using System.Text.RegularExpressions;

namespace Engine;

/// <summary>One compiled variant of a pass, which remembers the values it was last given.</summary>
internal sealed unsafe partial class ShaderProgram : GpuResource
{
    /// <summary>Texture units of their own for what the engine itself has shaders read.</summary>
    public const int SHADOW_UNIT = 12, OBJECTS_UNIT = 14, BONES_UNIT = 15;

    public const uint CAMERA_BLOCK = 0;

    /// <summary>
    /// Drivers are told of lines counted through all files, so many for each, for some forget which file they are in.
    /// </summary>
    private const int FILE_LINES = 10000;
    /// <summary>The engine's own code comes after the files that a shader is made of.</summary>
    private const int ENGINE_LINES = 100 * FILE_LINES;

    private const string TEXEL_SIZE = "_TexelSize";

    private static readonly int mLightMap = PropertyIds.Of("_LightMap");

    private readonly uint mName;
    private readonly int mFirstObject, mLayer, mSuns;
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
        (mFirstObject, mLayer, mSuns) = (LocationOf("_FirstObject"), LocationOf("_Layer"), LocationOf("_Suns"));
        fixed (byte* block = GL.Text("EngineCamera"))
        {
            uint index = GL.GetUniformBlockIndex(name, block);
            if (index != GL.INVALID_INDEX)
                GL.UniformBlockBinding(name, index, CAMERA_BLOCK);
        }
        (mValues, mSamplers) = FindUniforms(source);
    }

    /// <summary>How many were compiled so far.</summary>
    public static int Count { get; private set; }

    /// <summary>Null, with the driver's words in the log, when it doesn't compile.</summary>
    public static ShaderProgram? Compile(ShaderSource source, int passIndex, uint variant)
    {
        Count++;
        PassSource pass = source.Passes[passIndex];
        IEnumerable<string> keywords = source.Keywords.Where((_, i) => (variant & 1u << i) != 0);
        string defines = Features.Defines(variant) + string.Concat(keywords.Select(k => $"#define {k} 1\n"));
        string vertex = StageText(source, pass.Vertex!, isVertex: true, defines);
        string fragment = StageText(source, pass.Fragment!, isVertex: false, defines);
        uint program = 0;
        // A shader can be written in a way in which values can't be handed on. It is slower, but right.
        if (Gpu.IsSoftware)
            program = Link(source, pass, HandedValues.HandOn(vertex, fragment), logs: false);
        if (program == 0)
            program = Link(source, pass, (vertex, fragment), logs: true);
        return program == 0 ? null : new ShaderProgram(program, source);
    }

    /// <returns>0 when it doesn't compile.</returns>
    private static uint Link(ShaderSource source, PassSource pass, (string Vertex, string Fragment) texts, bool logs)
    {
        uint vertex = CompileStage(source, pass.Vertex!, GL.VERTEX_SHADER, texts.Vertex, logs);
        uint fragment = CompileStage(source, pass.Fragment!, GL.FRAGMENT_SHADER, texts.Fragment, logs);
        if (vertex == 0 || fragment == 0)
        {
            // One of them may be there; the other is 0, which OpenGL ignores.
            GL.DeleteShader(vertex);
            GL.DeleteShader(fragment);
            return 0;
        }

        uint program = GL.CreateProgram();
        GL.AttachShader(program, vertex);
        GL.AttachShader(program, fragment);
        foreach ((string attribute, uint location) in VertexAttributes.Names)
            fixed (byte* text = GL.Text(attribute))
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

    /// <summary>Makes it the current one, with all values as the material and the globals have them now.</summary>
    /// <param name="mainTexture">Takes the place of the material's "_MainTex".</param>
    public void Use(Material material, Texture? mainTexture, Texture? lightMap)
    {
        Gpu.UseProgram(mName);
        if (mReadsShadows)
            ShadowMap.PrepareForReading();
        (int own, int global) = (material.Version, Graphics.Globals.Version);
        if (!ReferenceEquals(mMaterial, material) || mMaterialVersion != own || mGlobalVersion != global)
        {
            (mMaterial, mMaterialVersion, mGlobalVersion) = (material, own, global);
            foreach (ref Value value in mValues.AsSpan())
                value.Set(material);
        }
        for (int i = 0; i < mSamplers.Length; i++)
        {
            ref Sampler sampler = ref mSamplers[i];
            Texture? texture = sampler.Property == PropertyIds.MainTexture && mainTexture != null ? mainTexture
                : sampler.Property == mLightMap ? lightMap
                : material.GetTexture(sampler.Property);
            if (texture == null)
                texture = Graphics.Globals.GetTexture(sampler.Property);
            if (texture == null)
                texture = sampler.Missing;
            Gpu.BindTexture(i, texture.Upload());
            if (sampler.TexelSize.Location >= 0)
                sampler.TexelSize.Set(TexelSizeOf(texture));
        }
    }

    private static Vector4 TexelSizeOf(Texture t) => new(1f / t.Width, 1f / t.Height, t.Width, t.Height);

    /// <summary>Says where the next objects begin in the list of objects, and what shines on them.</summary>
    public void Place(int firstObject, int layer, in Suns suns)
    {
        if (mFirstObject >= 0)
            GL.Uniform1i(mFirstObject, firstObject);
        if (mLayer >= 0)
            GL.Uniform1i(mLayer, layer);
        if (mSuns < 0 || mLastSuns == suns)
            return;
        mLastSuns = suns;
        fixed (Suns* start = &suns)
            GL.Uniform4fv(mSuns, 4, (float*)start);
    }

    private static uint CompileStage(ShaderSource source, ShaderCode code, uint stage, string text, bool logs)
    {
        uint shader = GL.CreateShader(stage);
        fixed (byte* start = GL.Text(text))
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

    private static string StageText(ShaderSource source, ShaderCode code, bool isVertex, string defines)
    {
        var text = new StringBuilder("#version 330 core\n");
        text.Append(isVertex ? "#define VERTEX 1\n#define varying out\n" : "#define FRAGMENT 1\n#define varying in\n");
        text.Append(defines);
        // A processor does the graphics card's work: shaders may leave out what is hardly seen.
        if (Gpu.IsSoftware)
            text.Append("#define PROCESSOR 1\n");
        foreach (ShaderProperty property in source.Properties)
            text.Append(Declaration(property)).Append('\n');
        foreach (ShaderCode shared in source.Shared)
            AppendCode(text, source, shared);
        AppendCode(text, source, code);
        return text.ToString();
    }

    private static string Declaration(ShaderProperty property) => property.Kind switch
    {
        PropertyKind.Float => $"uniform float {property.Name};",
        PropertyKind.Texture =>
            $"uniform sampler2D {property.Name}; uniform vec4 {property.Name}_ST, {property.Name}_TexelSize;",
        _ => $"uniform vec4 {property.Name};",
    };

    /// <summary>Numbers the lines as in the file, so that the driver's complaints name the right ones.</summary>
    private static void AppendCode(StringBuilder text, ShaderSource source, ShaderCode code)
    {
        int line = source.Files.IndexOf(code.File) * FILE_LINES + code.FirstLine;
        text.Append(CultureInfo.InvariantCulture, $"#line {line}\n");
        foreach (string codeLine in code.Text.Split('\n'))
        {
            line++;
            Match include = Include().Match(codeLine);
            if (include.Success)
                AppendInclude(text, include.Groups[1].Value, line);
            else
                text.Append(codeLine).Append('\n');
        }
    }

    /// <summary>Only the first time in a program.</summary>
    private static void AppendInclude(StringBuilder text, string name, int nextLine)
    {
        string guard = "HAS_" + name.ToUpperInvariant();
        text.Append(CultureInfo.InvariantCulture, $"#ifndef {guard}\n#define {guard}\n#line {ENGINE_LINES}\n");
        text.Append(EmbeddedShaders.Include(name) ?? $"#error there is no \"{name}\" to include");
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
        string words = Encoding.UTF8.GetString(log, 0, length).Trim();
        // Drivers write "0:12(5)", "0(12)" or "0:12:".
        (string file, int line) = (code.File, code.FirstLine);
        Match place = Place().Match(words);
        if (place.Success && int.Parse(place.Groups[1].ValueSpan) is var at && at < ENGINE_LINES)
            (file, line) = (source.Files[at / FILE_LINES], at % FILE_LINES);
        Log.Error($"{file} (line {line}): shader \"{source.Name}\" doesn't compile:\n{words}");
    }

    private (Value[], Sampler[]) FindUniforms(ShaderSource source)
    {
        int count;
        GL.GetProgramiv(mName, GL.ACTIVE_UNIFORMS, &count);
        var values = new List<Value>();
        var samplers = new List<Sampler>();
        byte* text = stackalloc byte[256];
        for (uint i = 0; i < count; i++)
        {
            int length, size;
            uint type;
            GL.GetActiveUniform(mName, i, 256, &length, &size, &type, text);
            string name = Encoding.UTF8.GetString(text, length);
            int location = LocationOf(name);
            if (location < 0 || location == mFirstObject || location == mLayer || location == mSuns)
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
                var texelSize = new Value(LocationOf(name + TEXEL_SIZE), GL.FLOAT_VEC4, -1);
                samplers.Add(new Sampler(PropertyIds.Of(name), Missing(source, name), texelSize));
            }
            else
            {
                Vector4? declared = source.Properties.Find(p => p.Name == name)?.Value;
                values.Add(new Value(location, type, PropertyIds.Of(name), declared));
            }
        }
        return ([.. values], [.. samplers]);
    }

    private static Texture Missing(ShaderSource source, string name) =>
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

    private int LocationOf(string name)
    {
        fixed (byte* text = GL.Text(name))
            return GL.GetUniformLocation(mName, text);
    }

    [GeneratedRegex("^\\s*#include\\s+\"(\\w+)\"")]
    private static partial Regex Include();

    [GeneratedRegex(@"\b0[:(](\d+)")]
    private static partial Regex Place();

    private struct Sampler(int property, Texture missing, Value texelSize)
    {
        public readonly int Property = property;
        public readonly Texture Missing = missing;
        public Value TexelSize = texelSize;
    }

    /// <summary>One number of the program, sent only when it changes.</summary>
    /// <param name="missing">What it is for materials of other shaders that don't know it; null for the global value.</param>
    private struct Value(int location, uint type, int property, Vector4? missing = null)
    {
        private Vector4 mLast;
        private bool mIsSet;

        public readonly int Location => location;

        public void Set(Material material)
        {
            if (type == GL.FLOAT_MAT4)
                SetMatrix(Graphics.Globals.GetMatrix(property));
            else
                Set(material.FindValue(property, out Vector4 value) ? value : missing ?? Graphics.Globals.GetValue(property));
        }

        public void Set(Vector4 value)
        {
            if (mIsSet && mLast == value)
                return;
            (mIsSet, mLast) = (true, value);
            switch (type)
            {
                case GL.FLOAT: GL.Uniform1f(location, value.X); break;
                case GL.FLOAT_VEC2: GL.Uniform2f(location, value.X, value.Y); break;
                case GL.FLOAT_VEC3: GL.Uniform3f(location, value.X, value.Y, value.Z); break;
                case GL.FLOAT_VEC4: GL.Uniform4f(location, value.X, value.Y, value.Z, value.W); break;
                default: GL.Uniform1i(location, (int)value.X); break;
            }
        }

        private readonly void SetMatrix(Matrix4x4 matrix) => GL.UniformMatrix4fv(location, 1, 0, &matrix.M11);
    }
}
