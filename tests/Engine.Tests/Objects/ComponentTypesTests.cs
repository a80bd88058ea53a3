using Xunit;

namespace Engine.Tests.Objects;

/// <summary>Tests how component classes are found by the names in template files.</summary>
public sealed class ComponentTypesTests
{
    /// <summary>The result must not depend on the order in which the assemblies were loaded.</summary>
    [Fact]
    public void A_class_of_the_engine_takes_precedence_over_another_class_with_the_same_name()
    {
        Assert.Same(typeof(Engine.LineRenderer), ComponentTypes.Find(nameof(LineRenderer)));
        Assert.Same(typeof(LineRenderer), ComponentTypes.Find(typeof(LineRenderer).FullName!));
    }

    private sealed class LineRenderer : Behaviour;
}
