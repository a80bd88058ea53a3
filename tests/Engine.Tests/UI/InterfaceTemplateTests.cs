/*
 * Checks that a window from a JSON template gets its layout, its settings and the references
 * between its elements, and that a copy of the window does, too. The test puts the template into a
 * bundle, instantiates it below a canvas, copies the result and runs the same checks on both
 * windows. References such as "#volume/fill" must lead to the child of the same window.
 */
using Engine.Tests.Assets;
using Xunit;

namespace Engine.Tests.UI;

public sealed class InterfaceTemplateTests : BundleTest
{
    [Fact]
    public void A_window_from_a_template_has_its_settings_and_references_and_so_has_its_copy()
    {
        Bundle bundle = OpenBundle("ui", ("window.prefab", """
            { "components": [ { "type": "RectTransform", "anchorMin": [0, 0], "anchorMax": [1, 1],
                                "offsetMin": [10, 10], "offsetMax": [-10, -20] },
                              { "type": "Image", "color": "1B2030D9", "kind": "Sliced" } ],
              "children": [
                { "name": "volume",
                  "components": [ { "type": "RectTransform", "sizeDelta": [200, 20] },
                                  { "type": "Slider", "max": 10, "value": 4, "fill": "#volume/fill" } ],
                  "children": [ { "name": "fill", "components": [ { "type": "Image" } ] } ] },
                { "name": "name",
                  "components": [ { "type": "Image" },
                                  { "type": "InputField", "textView": "#name/text", "value": "Linnea" } ],
                  "children": [ { "name": "text", "components": [ { "type": "Text", "fontSize": 24 } ] } ] } ] }
            """));
        var canvas = new SceneObject("Canvas", typeof(Canvas));
        Step();
        SceneObject window = ReadAsset<Template>(bundle, "window.prefab").Instantiate(canvas.Transform);
        SceneObject copy = SceneObject.Copy(window, canvas.Transform);

        AssertIsComplete(window);
        AssertIsComplete(copy);

        // The expected middle is (568, 315), because the right edge is at 1136 - 10 = 1126 and the
        // upper edge at 640 - 20 = 620.
        void AssertIsComplete(SceneObject root)
        {
            Step();

            // The screen has 1136 × 640 pixels. The margins are 10 pixels, and 20 at the top.
            Assert.Equal(new Vector2(1136 - 20, 640 - 30), ((RectTransform)root.Transform).Rect.Size);
            // The position is the middle of the window.
            Assert.Equal(new Vector3((10 + 1126) / 2, (10 + 620) / 2, 0), root.Transform.Position);

            // The slider has the value 4 of 10, and refers to the fill of its own window.
            var fill = (RectTransform)root.Transform.Find("volume/fill")!;
            // Compares identity, so a copy whose slider still referred to the first window's fill
            // would fail.
            Assert.Same(fill, root.Transform.Find("volume")!.GetComponent<Slider>()!.Fill);
            Assert.Equal(0.4f, fill.AnchorMax.X);
            // The template gives the text element no value of its own, so this one has come from
            // the input field through its textView reference.
            Assert.Equal("Linnea", root.Transform.Find("name/text")!.GetComponent<Text>()!.Value);
        }
    }
}
