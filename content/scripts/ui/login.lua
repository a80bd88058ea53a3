-- The first window: the player says who he is and on which server he plays.
local Notice = require("ui.notice")
local Servers = require("ui.servers")
local Settings = require("ui.settings")
local central = require("central")
local events = require("events")
local farewell = require("ui.quit")
local routines = require("routines")
local session = require("session")
local texts = require("texts")
local waiting = require("ui.waiting")
local window = require("window")

local helper, prefs = Kestrun.KxLuaHelper, Engine.Prefs
local SERVER, ACCOUNT, NEWS = "last_server", "last_account", "last_news"
local SHORTEST = 3
local NEW_ACCOUNT = "tester"
local HEIGHT_ALONE = 120
local BEHIND = "UICamera/bg"

local isAlone = not Kestrun.GlobalConstant.IS_NETWORK

local Login = window.kind("UI/Windows/login.prefab")

-- The one of an id; for a new player the first that is open.
local function findServer(servers, id)
    local open
    for _, server in ipairs(servers) do
        if server.id == id then return server end
        if server.state ~= "closed" then open = open or server end
    end
    return open or servers[1]
end

-- What keeps a text from being an account; nil for one that is. A sign may take several bytes.
local function findFault(account)
    local sign = account:match("[^%w][\128-\191]*")
    if sign then return texts.accountSign:format(sign) end
    return #account < SHORTEST and texts.accountRule or nil
end

function Login:opened()
    local picture = helper.GetLoginBgTexture()
    if picture then self:backdrop("backdrop", picture) end

    if isAlone then self:offerSolitude() else self:offerServers() end
    self:click("panel/enter", self.enter)
    self:click("settings", function() Settings:open() end)
    self:click("quit", farewell.start)
    self:on(events.LOGIN_REFUSED, function(code)
        session.finish()
        waiting.hide()
        self:complain(texts.message(code))
    end)
    if session.takeWasLost() and not isAlone then self:complain(texts.lost) end
    self.isPassing = session.takeReturnToHeroes() or session.isTestCase()
    if self.isPassing then self:enter() else self:tellNews() end
end

-- Who only passes on his way to the heroes sees it when something holds him up.
function Login:appear()
    while self.isPassing do routines.wait() end
    window.appear(self)
    self:hideScene()
end

-- Nobody sees the scene's own picture any more, which would be drawn all the same.
function Login:hideScene()
    local picture = Engine.SceneObject.Find(BEHIND)
    if not picture or not self:part("backdrop", Engine.RawImage).Texture then return end
    picture:SetActive(false)
    self:atEnd(function()
        if not IsNull(picture) then picture:SetActive(true) end
    end)
end

function Login:complain(text)
    if text ~= "" then self.isPassing = false end
    window.complain(self, text)
end

function Login:offerServers()
    self.servers = central.getServers()
    self:choose(findServer(self.servers, prefs.GetText(SERVER)))
    self.account = self:part("panel/account", Engine.InputField)
    self.account.Value = prefs.GetText(ACCOUNT)
    if session.isTestCase() and self.account.Value == "" then self.account.Value = NEW_ACCOUNT end
    self.account:Focus()
    self:listen(self.account.Changed, function() self:complain("") end)
    self:click("panel/server", self.walk)
end

-- Who plays alone needs neither server nor account.
function Login:offerSolitude()
    for _, part in ipairs({ "serverLabel", "server", "accountLabel", "account" }) do self:show("panel/" .. part, false) end
    local panel = self:part("panel")
    panel.SizeDelta = Engine.Vector2(panel.SizeDelta.X, HEIGHT_ALONE)
end

-- Opens the news by itself once.
function Login:tellNews()
    local notice = central.getNotice()
    self:show("news", notice ~= nil)
    if not notice then return end
    self:click("news", function() Notice:open(notice) end)
    local mark = helper.GetMD5(texts.choose(notice.text))
    if prefs.GetText(NEWS) == mark then return end
    prefs.Set(NEWS, mark)
    Notice:open(notice)
end

function Login:walk()
    if isAlone then return end
    local list = Servers:open(self.servers, self.server, function(server) self:choose(server) end)
    self:run(function() self:renew(list) end)
end

-- Some may have opened or closed since the game began.
function Login:renew(list)
    local servers = central.fetchServers()
    if not servers then return end
    self.servers = servers
    self:choose(findServer(servers, self.server and self.server.id))
    -- He may have marked another one meanwhile.
    if list.object then list:renew(servers, findServer(servers, list.marked and list.marked.id)) end
end

function Login:choose(server)
    self.server = server
    self:write("panel/server/label", server and texts.choose(server.name) or texts.noServer)
    self:draw("panel/server/state", "server_" .. (server and server.state or "closed"))
    self:complain("")
end

function Login:enter()
    if isAlone then return self:begin() end
    local account, server = self.account.Value, self.server
    if not server then
        self:complain(texts.noServers)
    elseif server.state == "closed" then
        self:complain(texts.serverClosed:format(texts.choose(server.name)))
    elseif findFault(account) then
        self:complain(findFault(account))
        self.account:Focus()
    else
        self:logIn(account, server)
    end
end

function Login:logIn(account, server)
    prefs.Set(ACCOUNT, account)
    prefs.Set(SERVER, server.id)

    local connection = helper.GetConnectParam()
    connection.user = account
    connection.serverId = server.id
    connection.serverName = texts.choose(server.name)
    connection.loginServer, connection.loginServerPort = server.loginServer, server.loginServerPort
    connection.logicServer, connection.logicServerPort = server.logicServer, server.logicServerPort
    helper.SetConnectParam(connection)
    waiting.show(texts.loggingIn, session.returnToLogin)
    -- A new version may have come out since the window opened. It comes first, and then the player goes on by himself.
    self:run(function()
        if central.hasUpdate() then session.returnToHeroes() else self:begin() end
    end)
end

function Login:begin()
    session.begin()
    self:complain("")
    waiting.show(texts.loggingIn, session.returnToLogin)
    helper.DoSchemeLoginGame()
end

Login.escape = farewell.start

return Login
