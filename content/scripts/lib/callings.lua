-- The callings that a hero can have, by the number that the server uses. "model" is the path of a model that contains all hats and
-- weapons, see "ui.stage".
return {
    { prof = 1, name = "dancer", story = "dancerStory", model = "Prefab/Role/Dancer/dancer_wardrobe.prefab" },
    { prof = 2, name = "archer", story = "archerStory", model = "Prefab/Role/Archer/archer_wardrobe.prefab" },
}
