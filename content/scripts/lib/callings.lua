-- What a hero can be, by the number that the server knows.
return {
    { prof = 1, name = "dancer", story = "dancerStory", model = "Prefab/Role/Dancer/dancer.prefab" },
    { prof = 2, name = "archer", story = "archerStory", model = "Prefab/Role/Archer/archer.prefab" },
}
