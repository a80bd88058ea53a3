namespace Engine;

/// <summary>A shader with values. Values that the shader doesn't declare are kept too.</summary>
public sealed class Material : EngineObject
{
    public Material(Shader? shader) => throw new NotImplementedException();
    public Material(Material source) => throw new NotImplementedException();

    public Shader? Shader { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    /// <summary>The shader's unless set; -1 gives it back to the shader.</summary>
    public int Queue { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public int PassCount => throw new NotImplementedException();
    public Color Color { get => GetColor("_Color"); set => Set("_Color", value); }
    public Texture? MainTexture { get => GetTexture("_MainTex"); set => Set("_MainTex", value); }

    public bool Has(string name) => Has(Shader.PropertyId(name));
    public bool Has(int id) => throw new NotImplementedException();
    public float GetFloat(string name) => GetFloat(Shader.PropertyId(name));
    public float GetFloat(int id) => throw new NotImplementedException();
    public Color GetColor(string name) => GetColor(Shader.PropertyId(name));
    public Color GetColor(int id) => throw new NotImplementedException();
    public Vector4 GetVector(string name) => GetVector(Shader.PropertyId(name));
    public Vector4 GetVector(int id) => throw new NotImplementedException();
    public Texture? GetTexture(string name) => GetTexture(Shader.PropertyId(name));
    public Texture? GetTexture(int id) => throw new NotImplementedException();
    public void Set(string name, float value) => Set(Shader.PropertyId(name), value);
    public void Set(int id, float value) => throw new NotImplementedException();
    public void Set(string name, Color value) => Set(Shader.PropertyId(name), value);
    public void Set(int id, Color value) => throw new NotImplementedException();
    public void Set(string name, Vector4 value) => Set(Shader.PropertyId(name), value);
    public void Set(int id, Vector4 value) => throw new NotImplementedException();
    public void Set(string name, Texture? value) => Set(Shader.PropertyId(name), value);
    public void Set(int id, Texture? value) => throw new NotImplementedException();
    public Vector2 GetTextureScale(string name) => throw new NotImplementedException();
    public Vector2 GetTextureOffset(string name) => throw new NotImplementedException();
    public void SetTextureScale(string name, Vector2 scale) => throw new NotImplementedException();
    public void SetTextureOffset(string name, Vector2 offset) => throw new NotImplementedException();

    public string[] Keywords { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public void SetKeyword(string keyword, bool on) => throw new NotImplementedException();
    public bool HasKeyword(string keyword) => throw new NotImplementedException();
    public void CopyPropertiesFrom(Material source) => throw new NotImplementedException();
}
