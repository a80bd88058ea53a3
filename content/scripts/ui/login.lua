-- The first window: the player enters an account, selects a server and logs in. In single-player mode there is only a button to continue.
local Notice = require("ui.notice")
local Servers = require("ui.servers")
local Settings = require("ui.settings")
local central = require("central")
local events = require("events")
local quit = require("ui.quit")
local routines = require("routines")
local session = require("session")
local texts = require("texts")
local waiting = require("ui.waiting")
local window = require("window")

local helper, prefs = Kestrun.KxLuaHelper, Engine.Prefs
-- The keys of preferences: the last server, the last account, and a hash of the last notice that the player has seen.
local LAST_SERVER, LAST_ACCOUNT, LAST_NOTICE = "last_server", "last_account", "last_news"
local MIN_ACCOUNT_LENGTH = 3
-- The account for test cases of the client.
local TEST_ACCOUNT = "tester"
-- The height of the panel in single-player mode, in design units.
local OFFLINE_HEIGHT = 120
-- The background of the scene.
local SCENE_BACKGROUND = "UICamera/bg"

local isOffline = not Kestrun.GlobalConstant.IS_NETWORK

local Login = window.kind("UI/Windows/login.prefab")

-- Returns the server with an ID. If there is none, returns the first server that isn't closed, or else the first one.
local function findServer(servers, id)
    local firstOpen
    for _, server in ipairs(servers) do
        if server.id == id then return server end
        if server.state ~= "closed" then firstOpen = firstOpen or server end
    end
    return firstOpen or servers[1]
end

-- Returns what is wrong with the name of an account, or nil if it is valid.
local function findFault(account)
    -- One character can consist of several bytes.
    local wrongCharacter = account:match("[^%w][\128-\191]*")
    if wrongCharacter then return texts.accountSign:format(wrongCharacter) end
    return #account < MIN_ACCOUNT_LENGTH and texts.accountRule or nil
end

function Login:onOpened()
    local background = helper.GetLoginBgTexture()
    if background then self:setBackdrop("backdrop", background) end

    if isOffline then self:hideServerAndAccount() else self:showServerAndAccount() end
    self:onClick("panel/enter", self.enter)
    self:onClick("settings", function() Settings:open() end)
    self:onClick("quit", quit.start)
    self:onEvent(events.LOGIN_REFUSED, function(code)
        session.finish()
        waiting.hide()
        self:showProblem(texts.message(code))
    end)
    local wasLost = session.takeWasLost()
    if wasLost and not isOffline then self:showProblem(texts.lost) end

    -- The player doesn't see the window on the way back to the heroes, except if there is a problem.
    local returnsToHeroes = session.takeReturnToHeroes()
    self.isSkipped = returnsToHeroes or session.isTestCase()
    if self.isSkipped then self:enter() else self:showNotice() end
end

function Login:fadeIn()
    while self.isSkipped do routines.wait() end
    window.fadeIn(self)
    self:hideSceneBackground()
end

-- Hides the background of the scene until the window closes, because it would be drawn behind that of the window.
function Login:hideSceneBackground()
    local background = Engine.SceneObject.Find(SCENE_BACKGROUND)
    if not background or not self:getPart("backdrop", Engine.RawImage).Texture then return end
    background:SetActive(false)
    self:onClose(function()
        if not IsNull(background) then background:SetActive(true) end
    end)
end

function Login:showProblem(text)
    if text ~= "" then self.isSkipped = false end
    window.showProblem(self, text)
end

function Login:showServerAndAccount()
    self.servers = central.getServers()
    self:chooseServer(findServer(self.servers, prefs.GetText(LAST_SERVER)))
    self.account = self:getPart("panel/account", Engine.InputField)
    self.account.Value = prefs.GetText(LAST_ACCOUNT)
    if session.isTestCase() and self.account.Value == "" then self.account.Value = TEST_ACCOUNT end
    self.account:Focus()
    self:listen(self.account.Changed, function() self:showProblem("") end)
    self:onClick("panel/server", self.openServerList)
end

function Login:hideServerAndAccount()
    for _, part in ipairs({ "serverLabel", "server", "accountLabel", "account" }) do self:setVisible("panel/" .. part, false) end
    local panel = self:getPart("panel")
    panel.SizeDelta = Engine.Vector2(panel.SizeDelta.X, OFFLINE_HEIGHT)
end

-- Shows the button for the notice, if there is one. A new notice also opens by itself.
function Login:showNotice()
    local notice = central.getNotice()
    self:setVisible("news", notice ~= nil)
    if not notice then return end
    self:onClick("news", function() Notice:open(notice) end)
    local hash = helper.GetMD5(texts.choose(notice.text))
    if prefs.GetText(LAST_NOTICE) == hash then return end
    prefs.Set(LAST_NOTICE, hash)
    Notice:open(notice)
end

function Login:openServerList()
    if isOffline then return end
    local list = Servers:open(self.servers, self.server, function(server) self:chooseServer(server) end)
    self:run(function() self:updateServers(list) end)
end

-- The arrow keys open the list, because the window itself shows only one server.
Login.selectNext = Login.openServerList

-- Requests the current states of the servers, and shows them in this window and in the list.
function Login:updateServers(list)
    local servers = central.fetchServers()
    if not servers then return end
    self.servers = servers
    self:chooseServer(findServer(servers, self.server and self.server.id))
    -- The player may have closed the list, or selected another server there.
    if list.object then list:setServers(servers, findServer(servers, list.selected and list.selected.id)) end
end

function Login:chooseServer(server)
    self.server = server
    self:setText("panel/server/label", server and texts.choose(server.name) or texts.noServer)
    self:setSprite("panel/server/state", "server_" .. (server and server.state or "closed"))
    self:showProblem("")
end

function Login:enter()
    if isOffline then return self:begin() end
    local account, server = self.account.Value, self.server
    if not server then
        self:showProblem(texts.noServers)
    elseif server.state == "closed" then
        self:showProblem(texts.serverClosed:format(texts.choose(server.name)))
    elseif findFault(account) then
        self:showProblem(findFault(account))
        self.account:Focus()
    else
        self:logIn(account, server)
    end
end

function Login:logIn(account, server)
    prefs.Set(LAST_ACCOUNT, account)
    prefs.Set(LAST_SERVER, server.id)

    local connection = helper.GetConnectParam()
    connection.user = account
    connection.serverId = server.id
    connection.serverName = texts.choose(server.name)
    connection.loginServer, connection.loginServerPort = server.loginServer, server.loginServerPort
    connection.logicServer, connection.logicServerPort = server.logicServer, server.logicServerPort
    helper.SetConnectParam(connection)
    waiting.show(texts.loggingIn, session.returnToLogin)
    -- If there has been an update since the game started, a new session installs it and then continues automatically.
    self:run(function()
        if central.hasUpdate() then session.returnToHeroes() else self:begin() end
    end)
end

function Login:begin()
    session.begin()
    self:showProblem("")
    waiting.show(texts.loggingIn, session.returnToLogin)
    helper.DoSchemeLoginGame()
end

Login.escape = quit.start

return Login
