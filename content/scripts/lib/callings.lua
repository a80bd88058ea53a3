-- What a hero can be, by the number that the server knows. What he wears goes between the model's name and its ending.
return {
    { prof = 1, name = "dancer", story = "dancerStory", model = "Prefab/Role/Dancer/dancer" },
    { prof = 2, name = "archer", story = "archerStory", model = "Prefab/Role/Archer/archer" },
}
