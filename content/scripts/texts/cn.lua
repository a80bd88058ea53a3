return {
    -- Login
    account = "账号",
    accountRule = "3到16个字母或数字",
    login = "进入",
    loggingIn = "正在登录…",
    chooseServer = "选择服务器",
    noServer = "无",
    noServers = "现在没有开放的服务器。",
    server = "服务器",
    closed = "维护",
    full = "爆满",
    busy = "繁忙",
    smooth = "流畅",
    serverClosed = "%s正在维护，请选择其他服务器。",
    notice = "公告",

    -- Roles
    roles = "你的英雄",
    level = "%d级",
    newRole = "新的英雄",
    freePlaces = "空位：%d",
    enterGame = "进入山谷",
    entering = "正在进入山谷…",
    back = "返回",

    -- The valley
    toHeroes = "要回到英雄们那里吗？",
    toHeroesYes = "返回",
    stay = "留下",

    -- Creation
    create = "新的英雄",
    createButton = "启程",
    calling = "职业",
    roleName = "英雄名字",
    roleNameRule = "1到14个字",
    dancer = "长矛舞者",
    dancerStory = "在敌阵中起舞，她的长矛总比人们以为的远两步。",
    archer = "符文射手",
    archerStory = "每支箭上都写着符文，目标未动，她已读懂。",

    -- Settings
    settings = "设置",
    sound = "声音",
    music = "音乐",
    effects = "音效",
    picture = "画面",
    quality = "阴影",
    off = "关",
    on = "开",
    frames = "帧率",
    frames30 = "30",
    frames60 = "60",

    -- Everywhere
    ok = "好",
    cancel = "取消",
    quit = "要离开游戏吗？",
    quitYes = "离开",
    notSaved = "无法保存设置，磁盘是否已满？",
    lost = "连接已断开。",
    reconnect = "重新连接",
    toLogin = "返回登录",

    -- Codes that the client has no text for; most say why the login server refuses.
    codes = {
        [-99] = "为保持流畅，画面已简化。",
        [0] = "服务器没有回应，请再试一次。",
        [-451] = "登录失败，请再试一次。",
        [-452] = "服务器不认识这个账号。",
        [-453] = "这个账号不能在此游戏。",
        [-454] = "该服务器已关闭。",
        [-455] = "无法从这里连接该服务器。",
        [-456] = "有新的文件，请重新启动游戏。",
        [-457] = "游戏版本太旧。",
    },
}
