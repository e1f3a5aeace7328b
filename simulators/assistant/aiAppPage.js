/**
 * Runs the page of a simulated AI app, on which someone connects, picks a tool and calls it. An
 * event stream starts the app on the server and delivers its number and tools, and `app`, `tools`
 * and `events` hold this state until `close` resets the page. Each call adds a question and an
 * answer to the chat, with a preview frame if the tool names one.
 */
const state = document.querySelector('.state')
const connection = document.querySelector('.connection')
const callForm = document.querySelector('.call')
const chat = document.querySelector('main')

let app = null
let tools = []
/**
 * Also tells whether the page is connected: it is null exactly while no stream is in use.
 */
let events = null

const createElement = (tag, className, ...content) => {
  const made = document.createElement(tag)
  made.className = className
  // Strings are appended as text, so markup in a tool's answer is shown and not interpreted.
  made.append(...content)
  return made
}

connection.addEventListener('submit', (event) => {
  event.preventDefault()
  // The form's one button both starts and quits, so a submit while connected means quitting.
  if (events) return close()
  const name = connection.elements.name.value
  state.textContent = 'Starting…'
  events = new EventSource(`/ai-app/connection?name=${encodeURIComponent(name)}`)
  // An `EventSource` would reconnect by itself after an error, and the server would start another
  // app for the new connection. Closing prevents that.
  events.onerror = close
  events.onmessage = ({ data }) => {
    const news = JSON.parse(data)
    if (news.ended) return close()
    app = news.app
    tools = news.tools.tools
    state.textContent = `Connected, ${tools.length} tools`
    connection.querySelector('button').textContent = 'Quit'
    connection.elements.name.disabled = true
    callForm.hidden = false
    const { tool } = callForm.elements
    // This message comes again whenever the tools change. The choice is read before the options
    // are replaced, and the arguments are filled in only the first time, so that an update doesn't
    // overwrite what was typed.
    const chosen = tool.value
    tool.replaceChildren(...tools.map(({ name }) => new Option(name)))
    tool.value = chosen || tools[0].name
    if (!chosen) showChosenTool()
  }
})

/**
 * Serves quitting, connection errors and the end of the app alike. Closing the stream is also what
 * makes the server end the app.
 */
function close() {
  events?.close()
  events = null
  app = null
  state.textContent = 'Closed'
  connection.querySelector('button').textContent = 'Start'
  connection.elements.name.disabled = false
  callForm.hidden = true
}

const chosenTool = () => tools.find(({ name }) => name === callForm.elements.tool.value)

const examples = { query: 'sea', string: '', integer: 8, boolean: true, array: [] }

/** Shows the description of the chosen tool, and fills in examples for its required arguments. */
function showChosenTool() {
  const { description, inputSchema } = chosenTool()
  const { properties, required = [] } = inputSchema
  callForm.querySelector('.about').textContent = description
  // An example for the argument's name wins over one for its type: `query` gets "sea", while
  // another string gets an empty text. Without either, the value is undefined and `JSON.stringify`
  // leaves the argument out.
  const given = required.map((name) => [name, examples[name] ?? examples[properties[name].type]])
  callForm.elements.arguments.value = JSON.stringify(Object.fromEntries(given), null, 2)
  callForm.elements.arguments.placeholder = Object.keys(properties).join(', ')
}
callForm.elements.tool.addEventListener('change', showChosenTool)

callForm.addEventListener('submit', async (event) => {
  event.preventDefault()
  const tool = chosenTool()
  let args
  try {
    args = JSON.parse(callForm.elements.arguments.value || '{}')
  } catch (error) {
    // Shows the parse error at the field. The browser blocks further submits until the message is
    // cleared, which the `input` listener below does.
    return (callForm.elements.arguments.setCustomValidity(error.message), callForm.reportValidity())
  }
  document.querySelector('.hint')?.remove()
  const answer = createElement('section', 'answer', createElement('p', 'waiting', 'At work…'))
  chat.append(createElement('p', 'asked', `${tool.name} ${JSON.stringify(args)}`), answer)
  answer.scrollIntoView({ block: 'end' })

  const uri = tool._meta?.ui?.resourceUri
  // The frame is created before the call, so the preview loads while the tool is at work.
  const preview = uri && showPreview(uri)
  if (preview) answer.prepend(preview.frame)
  const response = await fetch(`/ai-app/call?app=${app}`, {
    method: 'POST',
    body: JSON.stringify({ name: tool.name, arguments: args }),
  })
  const { result, error } = await response.json()
  answer.querySelector('.waiting').remove()
  preview?.tell(result)
  // A protocol error has no result, so it is put into the shape of a failed tool answer and shown
  // the same way.
  const { content, isError } = result ?? { content: [{ type: 'text', text: error.message }], isError: true }
  const texts = content.filter(({ type }) => type === 'text').map(({ text }) => text)
  const pictures = content.filter(({ type }) => type === 'image')
  answer.append(
    createElement('pre', isError ? 'error' : '', texts.join('\n\n')),
    createElement(
      'div',
      'pictures',
      ...pictures.map(({ data, mimeType }) =>
        Object.assign(new Image(), { src: `data:${mimeType};base64,${data}`, alt: '' }),
      ),
    ),
  )
  answer.scrollIntoView({ block: 'end', behavior: 'smooth' })
})
callForm.elements.arguments.addEventListener('input', ({ target }) => target.setCustomValidity(''))

/** Shows the preview page of a tool in a frame. The page can set the height of the frame. */
function showPreview(uri) {
  const frame = createElement('iframe', '')
  frame.title = 'Preview'
  frame.src = `/ai-app/preview?app=${app}&uri=${encodeURIComponent(uri)}`
  // The preview is served with a sandbox policy that gives it no origin of its own to name, hence
  // the `*`.
  const send = (message) => frame.contentWindow.postMessage({ jsonrpc: '2.0', ...message }, '*')
  const ready = new Promise((resolve) => {
    addEventListener('message', ({ source, data }) => {
      // Each preview adds its own listener to the window, so messages from other frames must be
      // skipped.
      if (source !== frame.contentWindow) return
      if (data.method === 'ui/initialize') {
        const result = { protocolVersion: data.params.protocolVersion, hostCapabilities: {}, hostContext: {} }
        send({ id: data.id, result })
      } else if (data.method === 'ui/notifications/initialized') resolve()
      else if (data.method === 'ui/notifications/size-changed') {
        frame.style.height = `${data.params.height}px`
      }
    })
  })
  return {
    frame,
    // The result may arrive before the page in the frame has finished its handshake. It is then
    // held back until `ready` resolves.
    tell: (result) => void ready.then(() => send({ method: 'ui/notifications/tool-result', params: result })),
  }
}
