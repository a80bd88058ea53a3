-- What heroes can do, by calling and key: the skill's number in the tables, its picture, the seconds that it then rests, and
-- from how far away it strikes, in metres.
return {
    {
        { id = 101, icon = "lunge", rest = 0, reach = 2.4 },
        { id = 102, icon = "turn", rest = 6, reach = 2.2 },
    },
    {
        { id = 201, icon = "arrow", rest = 0, reach = 10 },
        { id = 202, icon = "rune", rest = 8, reach = 10 },
    },
}
