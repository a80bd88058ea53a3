using System.Collections;
using System.Reflection;

namespace Engine;

/// <summary>
/// Copies trees of objects. What points into the tree points into the copy afterwards; lists, arrays and classes marked
/// as serializable are copied; assets and everything else are shared.
/// </summary>
internal sealed class Copier
{
    private static readonly Stack<Copier> mSpare = [];
    private static readonly MethodInfo mClone =
        typeof(object).GetMethod("MemberwiseClone", BindingFlags.Instance | BindingFlags.NonPublic)!;

    /// <summary>From objects and components to their copies.</summary>
    private readonly Dictionary<EngineObject, EngineObject> mCopies = [];
    private readonly List<(Component Source, Component Copy)> mParts = [];
    private readonly Queue<Transform> mNodes = [];

    /// <summary>The copy wakes before this returns, unless it belongs to a template.</summary>
    public static SceneObject Copy(SceneObject source, Transform? parent)
    {
        if (!mSpare.TryPop(out Copier? copier))
            copier = new();
        SceneObject copy;
        try
        {
            copy = Template.Dormant(() => copier.CopyAll(source));
        }
        finally
        {
            copier.mCopies.Clear();
            copier.mParts.Clear();
            copier.mNodes.Clear();
            mSpare.Push(copier);
        }
        if (parent != null)
            copy.Transform.Enter(parent);
        if (Template.IsBuilding)
            return copy;
        if (parent == null)
            SceneTree.Roots.Add(copy.Transform);
        Activation.Begin(copy);
        return copy;
    }

    /// <summary>What a value of the source becomes in the copy.</summary>
    public object? Translate(object? value)
    {
        switch (value)
        {
            case null or string or Delegate:
                return value;
            case EngineObject known:
                return mCopies.TryGetValue(known, out EngineObject? copy) ? copy : known;
            case Array { Rank: 1 } array:
                var items = (Array)array.Clone();
                if (array.GetType().GetElementType()!.IsValueType)
                    return items;
                for (int i = 0; i < items.Length; i++)
                    items.SetValue(Translate(items.GetValue(i)), i);
                return items;
            case IList list when list.GetType() is { IsGenericType: true } type
                                 && type.GetGenericTypeDefinition() == typeof(List<>):
                if (type.GenericTypeArguments[0].IsValueType)
                    return Activator.CreateInstance(type, list);
                var copies = (IList)Activator.CreateInstance(type)!;
                foreach (object? item in list)
                    copies.Add(Translate(item));
                return copies;
            case { } data when data.GetType().IsClass && data.GetType().IsDefined(typeof(SerializableAttribute), false):
                return TranslateFields(mClone.Invoke(data, null)!);
            default:
                return value;
        }
    }

    private SceneObject CopyAll(SceneObject source)
    {
        MakeNodes(source.Transform);
        SceneObject copy = CopyTree(source);
        foreach ((Component from, Component to) in mParts)
        {
            foreach (Setting setting in Setting.Of(from.GetType()))
            {
                if (!setting.IsCopied)
                    continue;
                try
                {
                    setting.Copy(from, to, this);
                }
                catch (Exception e)
                {
                    Log.Exception(e);
                }
            }
            to.CopyFrom(from, this);
        }
        return copy;
    }

    /// <summary>
    /// All at once, so that they lie side by side in memory: whoever moves a whole tree, as each clip does, gets through it
    /// much sooner.
    /// </summary>
    private void MakeNodes(Transform source)
    {
        Transform node = source is RectTransform ? new RectTransform() : new Transform();
        node.ReserveChildren(source.ChildCount);
        mNodes.Enqueue(node);
        for (int i = 0; i < source.ChildCount; i++)
            MakeNodes(source.GetChild(i));
    }

    private SceneObject CopyTree(SceneObject source)
    {
        var copy = new SceneObject(source.Name, mNodes.Dequeue());
        copy.Layer = source.Layer;
        copy.Tag = source.Tag;
        copy.SetActive(source.ActiveSelf);
        mCopies[source] = copy;
        foreach (Component part in source.Components)
        {
            if (part.IsDestroyed)
                continue;
            Component twin = part is Transform ? copy.Transform : copy.Attach(part.GetType());
            mCopies[part] = twin;
            mParts.Add((part, twin));
        }
        for (int i = 0; i < source.Transform.ChildCount; i++)
            CopyTree(source.Transform.GetChild(i).SceneObject).Transform.Enter(copy.Transform);
        return copy;
    }

    private object TranslateFields(object data)
    {
        const BindingFlags OWN =
            BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        for (Type? type = data.GetType(); type is not null && type != typeof(object); type = type.BaseType)
            foreach (FieldInfo field in type.GetFields(OWN))
                if (!field.FieldType.IsPrimitive)
                    field.SetValue(data, Translate(field.GetValue(data)));
        return data;
    }
}
