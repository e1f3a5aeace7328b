// The script of the home's page: draws the TVs of the simulated home, and sends the user's commands for them to the
// server.

const wall = document.querySelector('.wall')
const remote = document.querySelector('.remote')
const account = document.querySelector('.account')
const aiApp = document.querySelector('.ai-app')
const clock = document.querySelector('.clock input')
const tvTemplate = document.querySelector('#tv')
/**
 * This one list is kept for as long as the page is open. drawRemote puts it back at each redraw,
 * so that drawPieces can use its items again.
 */
const pieces = createElement('ul', {
  class: 'pieces',
  tabindex: '0',
  'data-key': 'pieces',
  'aria-label': 'The pieces on this TV',
})

let room = { tvs: [], choices: {} }
/**
 * The number of the TV whose remote control is open, which is its place in room.tvs, or null if
 * none is open.
 */
let chosen = null

// Each message holds the complete state, so nothing has to be merged, and the first message after
// a reconnection is enough to bring the page up to date.
new EventSource('/changes').onmessage = ({ data }) => {
  room = JSON.parse(data)
  setWallSize()
  room.tvs.forEach(drawTv)
  // While the user is typing a time, the state must not overwrite it.
  if (document.activeElement !== clock) clock.value = room.time
  account.hidden = !room.accountPage
  account.href = room.accountPage ?? ''
  aiApp.hidden = !room.aiAppPage
  aiApp.href = room.aiAppPage ?? ''
  // Doesn't redraw the remote control while one of its lists has the focus. Redrawing would close an open list.
  if (!remote.querySelector('select:focus:not(.chosen)')) drawRemote()
}

// The browser reports a change for every digit that is typed, so the time is sent only when the field loses the focus.
clock.onblur = () => {
  if (clock.value && clock.value !== room.time) fetch('/clock', { method: 'POST', body: clock.value })
}
clock.onkeydown = ({ key }) => key === 'Enter' && clock.blur()

/**
 * Draws nothing itself: the effect of a command comes back as a new state through "/changes". The
 * number is the TV's place in room.tvs, which the server uses as well.
 */
function sendCommand(number, body) {
  return fetch(`/tvs/${number}`, { method: 'POST', body: JSON.stringify(body) })
}

/**
 * Tells the style sheet which area the TVs cover, in centimetres. The style sheet then draws all TVs to scale, as large
 * as the room allows.
 */
function setWallSize() {
  const places = room.tvs.map(({ place }) => place)
  // Places can be negative, so the width and height are measured from the leftmost and topmost
  // edge. TVs at x -10 and 150, each 140 wide, give a left of -10 and a width of 300.
  const left = Math.min(...places.map(({ x }) => x))
  const top = Math.min(...places.map(({ y }) => y))
  wall.style.setProperty('--left', left)
  wall.style.setProperty('--top', top)
  wall.style.setProperty('--width', Math.max(...places.map(({ x, width }) => x + width)) - left)
  wall.style.setProperty('--height', Math.max(...places.map(({ y, height }) => y + height)) - top)
}

/** Whether another TV hangs where this TV's label would be. */
function isCovered({ x, y, width, height }) {
  // y grows downwards, and the label takes up to 40 cm below the TV. For a TV at y 0 with a height
  // of 80, another one at y 86 in the same columns covers the label, but one at y 120 doesn't.
  const bottom = y + height
  return room.tvs.some(
    ({ place }) =>
      place.y > y &&
      place.y < bottom + 40 &&
      place.y + place.height > bottom &&
      place.x < x + width &&
      place.x + place.width > x,
  )
}

function drawTv(tv, number) {
  // A TV's element is found by its position, so the wall must contain nothing but TVs, in the
  // order of room.tvs.
  const element = wall.children[number] ?? addTvElement(number)
  const find = (selector) => element.querySelector(selector)
  for (const [side, cm] of Object.entries(tv.place)) element.style.setProperty(`--tv-${side}`, cm)
  element.toggleAttribute('data-covered', isCovered(tv.place))
  find('.frame').classList.toggle('wooden', tv.framed)
  // The power is checked first, because a sleeping TV shows nothing even if its art mode is still
  // on.
  element.dataset.shows = tv.power !== 'on' ? 'nothing' : tv.artMode ? 'art' : 'programme'

  const mat = find('.mat')
  mat.dataset.matte = tv.piece?.matte ?? 'none'
  mat.dataset.filter = tv.piece?.photoFilter ?? 'None'
  mat.style.setProperty('--mat', tv.piece?.matteColour?.join(' ') ?? '0 0 0')
  mat.style.setProperty('--brightness', tv.brightness)
  mat.style.setProperty('--tone', toneColour(tv.warmth))
  showPicture(
    element,
    tv.piece && `/tvs/${number}/pictures/${tv.piece.id}?${encodeURIComponent(tv.piece.version)}`,
  )

  find('.prompt').hidden = !tv.asking || tv.power !== 'on'
  find('.prompt p').textContent = `Allow “${tv.asking}” to connect to this TV?`
  const lines = [tv.name, stateText(tv), tv.ip]
  // The plate in the template needs three children in this order: name, state and address.
  lines.forEach((text, line) => (find('.plate').children[line].textContent = text))
  find('.plate').ariaExpanded = String(chosen === number)
}

function addTvElement(number) {
  const element = tvTemplate.content.cloneNode(true).firstElementChild
  // The listeners are added only when the element is created. Adding them in drawTv would send a
  // command once more after each redraw.
  element.querySelector('.prompt').addEventListener('submit', (event) => {
    event.preventDefault()
    // The value of the pressed button becomes the command, so it must be one that the server
    // knows, such as "allow" or "deny".
    void sendCommand(number, { do: event.submitter.value })
  })
  element.querySelector('.plate').addEventListener('click', () => chooseTv(chosen === number ? null : number))
  wall.append(element)
  return element
}

/** Shows a picture on a TV. The previous picture stays visible until the new one has loaded. */
function showPicture(element, address) {
  // States also arrive when only the time or another TV has changed. An unchanged address must not
  // load and fade in the same picture again.
  if (element.dataset.picture === (address ?? '')) return
  element.dataset.picture = address ?? ''
  const frame = element.querySelector('.picture')
  if (!address) return frame.replaceChildren()
  const image = new Image()
  image.className = 'coming'
  image.alt = ''
  image.src = address
  image.onload = () => {
    // The TV may have changed its piece while this picture was loading. A late picture is then
    // dropped instead of covering the newer one.
    if (element.dataset.picture !== address) return
    frame.append(image)
    element.querySelector('.glow').style.backgroundImage = `url("${address}")`
    // Reading the layout makes the browser apply the class "coming" first. Otherwise it would see
    // only the final state, and no transition could start.
    image.getBoundingClientRect()
    image.className = ''
    setTimeout(() => {
      // Removes the older pictures beneath this one. If this picture has itself been removed in
      // the meantime, the loop must not run, as it would never meet its end at this picture.
      while (frame.firstElementChild !== image && image.isConnected) frame.firstElementChild.remove()
    }, 1200)
  }
}

/**
 * Blue or red falls four times as fast as green. A warmth of 5 gives a strength of 35 and rgb(255
 * 237.5 185), -5 gives rgb(185 237.5 255), and 0 gives white.
 */
function toneColour(warmth) {
  const strength = Math.abs(warmth) * 7
  return warmth > 0
    ? `rgb(255 ${255 - strength / 2} ${255 - strength * 2})`
    : `rgb(${255 - strength * 2} ${255 - strength / 2} 255)`
}

function stateText(tv) {
  if (tv.power === 'off') return 'unplugged'
  if (tv.power === 'standby') return 'asleep'
  // Without a piece the text is "art"; a piece with an empty title is shown by its id.
  return tv.artMode ? (tv.piece?.title ?? 'art') || tv.piece.id : 'watching TV'
}

/**
 * Redraws from the last state without waiting for the server. The TVs are included because their
 * plates show which one is chosen.
 */
function chooseTv(number) {
  chosen = number
  room.tvs.forEach(drawTv)
  drawRemote()
}

/** A new address for a TV, as a router could assign it. */
function nextAddress(ip) {
  const octets = ip.split('.').map(Number)
  // Adds 20 to the last number and starts again at 21 once it is above 200: 21 becomes 41, and 201
  // becomes 21. The result is therefore at most 220.
  return [...octets.slice(0, 3), octets[3] > 200 ? 21 : octets[3] + 20].join('.')
}

const powers = { on: 'On', standby: 'Asleep', off: 'Unplugged' }

const faults = { uploadFault: 'Receiving a picture', thumbnailFault: 'Sending a thumbnail' }

/**
 * The keys here and in faults are the names of the TV's behaviour settings. They are used to read
 * the state and are sent back in commands.
 */
const switches = {
  confirmsWithId: 'Names the upload it confirms',
  answersPings: 'Answers pings',
  finishesHandshakes: 'Lets connections open',
  hasSlideshow: 'Has a slideshow',
}

/** How long a TV takes to confirm a picture if the user has made it slow. Real TVs can take about as long. */
const SLOW_MS = 5000

/**
 * Updates the list of pieces. Elements of pieces that are still on the TV are used again, so that their pictures don't
 * flicker.
 */
function drawPieces(tv) {
  const addressOf = ({ id, version }) => `/tvs/${chosen}/pictures/${id}?small&${encodeURIComponent(version)}`
  // The address identifies an item. It contains the TV's number and the piece's version, so
  // another TV or a replaced piece gets new items.
  const known = new Map([...pieces.children].map((item) => [item.dataset.address, item]))
  const items = tv.pieces.map((piece) => {
    const address = addressOf(piece)
    const image = () => createElement('img', { src: address, alt: piece.title || piece.id, loading: 'lazy' })
    const item = known.get(address) ?? createElement('li', { 'data-address': address }, [image()])
    item.title = piece.title || piece.id
    item.toggleAttribute('data-shown', piece.id === tv.piece?.id)
    return item
  })
  // The sizes are compared too, because after the last piece is deleted all remaining items are
  // still in place. An unchanged list is left alone.
  const isSame = items.length === known.size && items.every((item, place) => pieces.children[place] === item)
  if (!isSame) pieces.replaceChildren(...items)
}

function drawRemote() {
  const tv = room.tvs[chosen]
  // With chosen at null, or a number without a TV, there is no entry in room.tvs and the remote
  // control is hidden.
  remote.hidden = !tv
  if (!tv) return
  // Redrawing replaces the buttons and fields, so the focus is remembered by data-key and given to
  // the new element with the same key. Keys must therefore be unique within the remote control.
  const focused = remote.contains(document.activeElement) ? document.activeElement.dataset.key : null
  const scrolled = pieces.scrollTop
  drawPieces(tv)
  remote.replaceChildren(
    makeHeader(tv),
    pieces,
    createElement('h2', {}, ['Power']),
    makePowerButtons(tv),
    createElement('h2', {}, ['Remote control']),
    makeRemoteButtons(tv),
    createElement('h2', {}, ['Behaviour']),
    ...makeBehaviourFields(tv),
    createElement('div', { class: 'row' }, [
      makeCommandButton('cut', 'Cut connections', { do: 'close channels', code: 1006 }),
      makeCommandButton('hang up', 'Hang up', { do: 'close channels', code: 1000 }),
    ]),
    createElement('h2', {}, ['What has happened']),
    makeEventLog(tv),
  )
  pieces.scrollTop = scrolled
  if (focused) remote.querySelector(`[data-key="${focused}"]`)?.focus()
}

function makeHeader(tv) {
  return createElement('header', {}, [
    createElement('div', {}, [
      createElement('h1', {}, [tv.name]),
      createElement('p', {}, [`${tv.model} · ${tv.year} · ${tv.pieces.length} pieces`]),
      createElement('p', {}, [
        tv.slideshow === 'off' ? 'No slideshow' : `Slideshow every ${tv.slideshow} min`,
      ]),
    ]),
    createElement(
      'button',
      { class: 'close', 'aria-label': 'Close', 'data-key': 'close', onclick: () => chooseTv(null) },
      ['×'],
    ),
  ])
}

function makePowerButtons(tv) {
  const buttons = Object.entries(powers).map(([power, text]) =>
    makeCommandButton(power, text, { do: 'power', power }, { 'aria-pressed': tv.power === power }),
  )
  return createElement('div', { class: 'segments' }, buttons)
}

function makeRemoteButtons(tv) {
  const artMode = { do: 'art mode', on: !tv.artMode }
  // Without a piece the id is undefined, and the button is disabled below.
  const deletion = { do: 'delete', id: tv.piece?.id }
  return createElement('div', { class: 'row' }, [
    makeCommandButton('art', tv.artMode ? 'Watch TV' : 'Show art', artMode),
    makeCommandButton('delete', 'Delete this piece', deletion, tv.piece ? {} : { disabled: '' }),
    makeCommandButton('phone', 'Picture from a phone', { do: 'receive' }),
    makeCommandButton('move', 'New address', { do: 'move', ip: nextAddress(tv.ip) }),
    makeCommandButton('forget', 'Forget who was allowed', { do: 'forget' }),
  ])
}

/** A button that sends a command to the chosen TV. */
function makeCommandButton(key, text, body, attributes = {}) {
  // The command goes to the TV that is chosen at the time of the click. The attributes come last,
  // so a caller can override the defaults.
  return createElement(
    'button',
    { 'data-key': key, onclick: () => sendCommand(chosen, body), ...attributes },
    [text],
  )
}

function makeBehaviourFields({ behaviour }) {
  return [
    ...Object.entries(faults).map(([key, text]) => makeFaultField(key, text, behaviour[key] ?? '')),
    ...Object.entries(switches).map(([key, text]) =>
      makeSwitch(key, text, behaviour[key], (isOn) => ({ [key]: isOn })),
    ),
    makeSwitch('slow', 'Takes 5 s for each picture', behaviour.confirmAfterMs > 0, (isOn) => ({
      confirmAfterMs: isOn ? SLOW_MS : 0,
    })),
  ]
}

function makeFaultField(key, text, current) {
  const onchange = ({ target }) => {
    // This class lets the next state redraw the remote control although the list still has the
    // focus.
    target.className = 'chosen'
    // The empty choice, shown as "works", is sent as null, which means no fault.
    void sendCommand(chosen, { do: 'behave', behaviour: { [key]: target.value || null } })
  }
  const options = ['', ...room.choices[key]].map((choice) =>
    createElement('option', { value: choice, ...(choice === current && { selected: '' }) }, [
      choice || 'works',
    ]),
  )
  return createElement('label', {}, [text, createElement('select', { 'data-key': key, onchange }, options)])
}

/**
 * behaviourFor turns the state of the checkbox into the settings to change. Switching "slow" on
 * gives { confirmAfterMs: 5000 }, for example, and the server leaves the other settings as they
 * are.
 */
function makeSwitch(key, text, isOn, behaviourFor) {
  const onchange = ({ target }) =>
    sendCommand(chosen, { do: 'behave', behaviour: behaviourFor(target.checked) })
  // The mere presence of the attribute checks the box, whatever its value, so it is left out for a
  // switch that is off.
  const checked = isOn ? { checked: '' } : {}
  return createElement('label', {}, [
    text,
    createElement('input', { type: 'checkbox', 'data-key': key, ...checked, onchange }),
  ])
}

function makeEventLog(tv) {
  // The events arrive sorted from the newest to the oldest. Requests and problems show just their
  // name, others also their kind.
  const items = tv.eventLog.map(({ at, what, name }) =>
    createElement('li', what === 'problem' ? { class: 'problem' } : {}, [
      createElement('time', {}, [new Date(at).toLocaleTimeString()]),
      what === 'request' || what === 'problem' ? name : `${what}: ${name}`,
    ]),
  )
  return createElement('ol', {}, items)
}

function createElement(tag, attributes, children = []) {
  const element = document.createElement(tag)
  for (const [name, value] of Object.entries(attributes)) {
    // Handlers such as onclick are set as properties, because setAttribute would turn the function
    // into text. Strings among the children become text nodes, so a title with "<" in it isn't
    // read as HTML.
    if (typeof value === 'function') element[name] = value
    else element.setAttribute(name, value)
  }
  element.append(...children)
  return element
}
