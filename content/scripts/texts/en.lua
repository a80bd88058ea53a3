return {
    -- Login
    account = "Account",
    accountRule = "3 to 16 letters or digits",
    login = "Enter",
    loggingIn = "Logging in…",
    chooseServer = "Choose a server",
    noServer = "None",
    noServers = "No server is open right now.",
    server = "Server",
    closed = "Closed",
    full = "Full",
    busy = "Busy",
    smooth = "Open",
    serverClosed = "%s is closed.\nPlease choose another server.",
    notice = "News",

    -- Roles
    roles = "Your heroes",
    level = "Level %d",
    newRole = "New hero",
    freePlaces = "Free places: %d",
    enterGame = "Into the valley",
    entering = "Entering the valley…",
    back = "Back",

    -- The valley
    toHeroes = "Back to your heroes?",
    toHeroesYes = "Back",
    stay = "Stay",

    -- Creation
    create = "New hero",
    createButton = "Begin",
    calling = "Calling",
    roleName = "Hero's name",
    roleNameRule = "1 to 14 letters",
    dancer = "Spear dancer",
    dancerStory = "Dances through the thick of it. Her spear reaches two steps further than anybody expects.",
    archer = "Rune archer",
    archerStory = "Writes a rune on every arrow, and hits what she has read before it moves.",

    -- Settings
    settings = "Settings",
    sound = "Sound",
    music = "Music",
    effects = "Effects",
    picture = "Picture",
    quality = "Shadows",
    off = "Off",
    on = "On",
    frames = "Frame rate",
    frames30 = "30",
    frames60 = "60",

    -- Everywhere
    ok = "OK",
    cancel = "Cancel",
    quit = "Leave the game?",
    quitYes = "Leave",
    notSaved = "Your settings can't be saved. Is the disk full?",
    lost = "The connection was lost.",
    reconnect = "Reconnect",
    toLogin = "To the login",

    -- Codes that the client has no text for; most say why the login server refuses.
    codes = {
        [-99] = "The picture is simpler now, to keep the game smooth.",
        [0] = "The server doesn't answer.\nPlease try again.",
        [-451] = "The login failed.\nPlease try again.",
        [-452] = "The server doesn't know this account.",
        [-453] = "This account may not play here.",
        [-454] = "This server is closed.",
        [-455] = "This server can't be reached from here.",
        [-456] = "There are new files.\nPlease start the game again.",
        [-457] = "This version of the game is too old.",
    },
}
