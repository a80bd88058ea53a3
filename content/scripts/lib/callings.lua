-- The callings that a hero can have, by the number that the server uses. "model" is the beginning of the model's path. The rest
-- depends on what the hero wears, see the module "outfits".
return {
    { prof = 1, name = "dancer", story = "dancerStory", model = "Prefab/Role/Dancer/dancer" },
    { prof = 2, name = "archer", story = "archerStory", model = "Prefab/Role/Archer/archer" },
}
