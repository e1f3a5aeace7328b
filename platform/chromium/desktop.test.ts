/*
 * Runs the desktop with real browsers and checks what its user, its page and other programs on the
 * computer get from it. `openTestDesktop` starts a desktop, and the tests then act on it from two
 * sides: through the `desktop` object, and through a browser page that they control with
 * Playwright or the DevTools address. The tests in "a window" and in "without a display" share one
 * desktop for each group and run in order, so each must answer its dialogs and leave the page
 * usable for the next. The other tests open and end desktops of their own. Pages and processes
 * change at their own pace, so most results are awaited with `eventually`.
 */
import {
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import type { BrowserContext, Page } from 'playwright-core'
import { WebSocket as Driver } from 'ws'
import { buildAll } from '../../script/build.mjs'
import { eventually } from '../../script/eventually'
import { launchBrowser } from '../../script/launchBrowser'
import { BrowserProcess } from './browser/browserProcess'
import type * as drives from './menusAndDialogs/drives'
import { devToolsAddress, connectPlaywright, openTestDesktop, plainWindow } from './testDesktop'

/**
 * The canvas test decodes these bytes, so they must stay a valid picture. For the tests of the
 * file dialog, they are merely the content of files.
 */
const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
  'base64',
)
/**
 * The test of outside addresses clicks the link. The test of message boxes needs the input as the
 * place to which the focus returns.
 */
const html =
  '<!doctype html><html><head></head><body><input value="text"><a href="https://example.org/">out</a></body></html>'

/** Tests can simulate the drives of a Windows computer. */
const findDrives = vi.hoisted(() => vi.fn(() => Promise.resolve<string[]>([])))
// Vitest moves this call above the imports, so `findDrives` has to come from `vi.hoisted` to exist
// by then. The other exports of the module stay real. Unless a test sets another answer, no drives
// are found.
vi.mock('./menusAndDialogs/drives', async (original) => ({
  ...(await original<typeof drives>()),
  findReachableWindowsDrives: findDrives,
}))

beforeAll(() => buildAll({ page: false }))

it('a window has the title "Orvella" before its page is ready', async () => {
  // Takes over the `resolve` function of the promise below. Until the test calls it, the desktop
  // waits for the HTML, and the browser can't have got a title from it.
  let comes = (_html: string) => {}
  const page = new Promise<string>((resolve) => (comes = resolve))
  const source = { html: () => page, serve: async () => {} }
  const opened = await openTestDesktop(html, { source })
  const window = opened.desktop.createWindow(plainWindow)
  await eventually(async () => {
    const pages = await (await fetch(`${devToolsAddress(opened.folder)}/json/list`)).json()
    const named = { title: 'Orvella', url: expect.stringContaining('/enter/') }
    expect(pages).toContainEqual(expect.objectContaining(named))
  })
  comes(html)
  await eventually(() => expect(window.loaded).toBe(true))
  await opened.end()
})

describe('a window', () => {
  let opened: Awaited<ReturnType<typeof openTestDesktop>>
  let page: Page
  const outside = vi.fn()
  const loaded = vi.fn()

  beforeAll(async () => {
    opened = await openTestDesktop(html, {
      pageHandlers: { onOutsideAddress: outside, pageValues: () => ({ text: '</script><b>' }) },
    })
    opened.desktop.createWindow(plainWindow).on('load-finished', loaded)
    // The tests below connect to the page only once, so it must have loaded before Playwright
    // looks for it.
    await eventually(() => expect(loaded).toHaveBeenCalled())
    page = (await connectPlaywright(opened.folder)).page
  })
  afterAll(() => opened.end())

  it('gives the page its values at the start, and has no secret in its address', async () => {
    // If this value were written into a script without escaping, its "</script>" would end that
    // script early. It must arrive unchanged.
    expect(await page.evaluate('window.hostValues.text')).toBe('</script><b>')
    expect(new URL(page.url()).search).toMatch(/^\?window=\d+$/)
    // `document.cookie` leaves out cookies that are marked HttpOnly. An empty text means that
    // scripts in the page can't read the secret.
    expect(await page.evaluate('document.cookie')).toBe('')
  })

  it('can draw local pictures with unusual names on a canvas, and read the canvas', async () => {
    // Windows doesn't allow question marks in names.
    const folder = join(opened.folder, process.platform === 'win32' ? 'Bilder 100% #1' : 'Bilder 100% #1?')
    mkdirSync(folder)
    writeFileSync(join(folder, 'größe 画.png'), picture)
    // The whole path is encoded as one part of the address. Otherwise, "#" would start the
    // fragment, "?" the query, and "%" an escape sequence. For example, "#1" becomes "%231".
    const address = `/local-file/${encodeURIComponent(join(folder, 'größe 画.png'))}`
    const color = await page.evaluate(async (src) => {
      const image = new Image()
      image.src = src
      await image.decode()
      const context = document.createElement('canvas').getContext('2d')!
      context.drawImage(image, 0, 0)
      // The browser throws an error here if the picture counts as coming from another origin. The
      // four numbers are the red, green, blue and alpha values of the single pixel.
      return [...context.getImageData(0, 0, 1, 1).data]
    }, address)
    expect(color).toHaveLength(4)
  })

  it('gets answers over its socket, and to synchronous requests', async () => {
    const answers = await page.evaluate(async () => {
      // `location.search` carries the number of the window, as in "?window=1", so that the host
      // knows to which window the socket belongs.
      const socket = new WebSocket(`ws://${location.host}/bridge${location.search}`)
      await new Promise((resolve) => socket.addEventListener('open', resolve))
      const answer = new Promise((resolve) => socket.addEventListener('message', ({ data }) => resolve(data)))
      socket.send('frame')
      const request = new XMLHttpRequest()
      // With `false`, `send` blocks the page until the answer is there, so `responseText` can be
      // read directly after it.
      request.open('POST', `/ask${location.search}`, false)
      request.send('question')
      return [request.responseText, await answer]
    })
    expect(answers).toEqual(['question', 'frame'])
  })

  it('stays on its page when a link or script wants to open another site', async () => {
    const before = page.url()
    await page.click('a')
    // `void` turns the result into undefined. Without it, Playwright would try to hand the window
    // object back to the test.
    await page.evaluate("void window.open('https://example.org/new')")
    await page.evaluate("void (location.href = 'https://example.org/script')")
    await eventually(() => expect(outside).toHaveBeenCalledTimes(3))
    // `flat` joins the arguments of the three calls, so this also checks that the handler gets
    // nothing but the address.
    expect(outside.mock.calls.flat()).toEqual([
      'https://example.org/',
      'https://example.org/new',
      'https://example.org/script',
    ])
    expect(page.url()).toBe(before)
  })

  it('shows message boxes that work with the keyboard, and restores the focus', async () => {
    await page.focus('input')
    const answer = opened.desktop.showMessageBox({
      message: 'Delete?',
      buttons: ['Cancel', 'Delete', 'Keep'],
      defaultId: 1,
      cancelId: 2,
    })
    await page.getByRole('alertdialog').waitFor()
    // Enter picks the button in `defaultId`, which is 1. Cancelling would give 2, so the two can't
    // be confused.
    await page.keyboard.press('Enter')
    expect(await answer).toEqual({ response: 1 })
    // Here `cancelId` is 1, so an answer of 0 would show that Escape had ignored it.
    const turnedAway = opened.desktop.showMessageBox({ message: 'Delete?', buttons: ['A', 'B'], cancelId: 1 })
    await page.getByRole('alertdialog').waitFor()
    await page.keyboard.press('Escape')
    expect(await turnedAway).toEqual({ response: 1 })
    expect(await page.evaluate('document.activeElement.tagName')).toBe('INPUT')
  })

  it('shows one question after a double-click, which doesn’t answer it', async () => {
    const question = { message: 'Delete 2 images?', buttons: ['Cancel', 'Delete'] }
    // The same question is asked twice without a pause. The second call gets the answer 0,
    // "Cancel", without any click, while the first dialog stays open.
    const [answer, again] = [1, 2].map(() => opened.desktop.showMessageBox(question))
    expect(await again).toEqual({ response: 0 })
    const remove = page.getByRole('button', { name: 'Delete' })
    // `detail` is the number of clicks in a row, so this is the second click of a double-click.
    // The button must still be there afterwards. The plain click that follows does answer.
    await remove.dispatchEvent('click', { detail: 2 })
    expect(await remove.count()).toBe(1)
    await remove.click()
    expect(await answer).toEqual({ response: 1 })
    expect(await remove.count()).toBe(0)
  })

  it('keeps an open question when the page reloads', async () => {
    const answer = opened.desktop.showMessageBox({ message: 'Still there?', buttons: ['No', 'Yes'] })
    await page.getByRole('alertdialog').waitFor()
    // The promise lives in the host and outlasts the page. The reloaded page must show the
    // question again, and its button must settle the same promise.
    await page.reload()
    await page.getByRole('button', { name: 'Yes' }).click()
    expect(await answer).toEqual({ response: 1 })
  })

  it('lets its user choose files with the keyboard alone', async () => {
    const folder = join(opened.folder, 'Pictures')
    mkdirSync(join(folder, 'Garden'), { recursive: true })
    // The filter hides notes.txt. The folder "Garden" has no matching ending, but must be listed,
    // because the user may want to go into it.
    for (const name of ['b.jpg', 'a.png', 'notes.txt']) writeFileSync(join(folder, name), picture)
    const chosen = opened.desktop.showOpenDialog({
      kind: 'file',
      multiple: true,
      defaultPath: folder,
      filters: [{ name: 'Images', extensions: ['jpg', 'png'] }],
    })
    await page.getByRole('listbox').waitFor()
    expect(await page.getByRole('option').locator('.name').allTextContents()).toEqual([
      'Garden',
      'a.png',
      'b.jpg',
    ])
    // Typing a letter goes to the entry that begins with it, here a.png. Shift with the arrow key
    // extends the selection to b.jpg, and Enter accepts both.
    await page.keyboard.press('a')
    await page.keyboard.press('Shift+ArrowDown')
    await page.keyboard.press('Enter')
    expect(await chosen).toEqual({ canceled: false, paths: [join(folder, 'a.png'), join(folder, 'b.jpg')] })
  })

  it('shows thumbnails only of the photos in view, because a folder can have thousands', async () => {
    const folder = join(opened.folder, 'Camera')
    mkdirSync(folder)
    // Creates 100 files, from 100.png to 199.png. All numbers have three digits, so sorting by
    // text gives the same order as sorting by number.
    for (let photo = 100; photo < 200; photo++) writeFileSync(join(folder, `${photo}.png`), picture)
    const chosen = opened.desktop.showOpenDialog({ kind: 'file', defaultPath: folder })
    const photos = page.getByLabel('Files').getByRole('option')
    await photos.first().locator('img').waitFor()
    expect(await photos.locator('img').count()).toBeLessThan(20)
    await page.keyboard.press('End')
    await photos.last().locator('img').waitFor()
    // The limit leaves room for the photos at the start and at the end of the list, but not for
    // the many that the jump to the end has passed over.
    expect(await photos.locator('img').count()).toBeLessThan(40)
    await page.keyboard.press('Escape')
    expect(await chosen).toEqual({ canceled: true, paths: [] })
  })

  it("shows whole names in the file dialog if the window fills half of a laptop's screen", async () => {
    const folder = join(opened.folder, 'Albums')
    mkdirSync(join(folder, '2026-07 Norway'), { recursive: true })
    await page.setViewportSize({ width: 768, height: 720 })
    const chosen = opened.desktop.showOpenDialog({ kind: 'file', defaultPath: folder })
    const name = page.getByText('2026-07 Norway')
    // The content of an element is wider than the element itself if its text is cut off.
    expect(await name.evaluate((element) => element.scrollWidth > element.clientWidth)).toBe(false)
    await page.keyboard.press('Escape')
    await chosen
    // The following tests use the same page, so it must not stay narrow.
    await page.setViewportSize({ width: 1280, height: 720 })
  })

  it('opens the next file dialog in the folder of the last files, and lists the newest first if its user wants', async () => {
    const folder = join(opened.folder, 'Trips', 'Rome')
    mkdirSync(join(folder, 'Day 1'), { recursive: true })
    // The times of change are 0 seconds for old.jpg, 9 for newest.jpg and 2 for newer.jpg. By
    // time, newest.jpg comes before newer.jpg, and by name it's the other way round, so the two
    // orders can be told apart.
    for (const [day, name] of ['old.jpg', 'newest.jpg', 'newer.jpg'].entries()) {
      writeFileSync(join(folder, name), picture)
      utimesSync(join(folder, name), 0, name === 'newest.jpg' ? 9 : day)
    }
    const choose = async (defaultPath?: string) => {
      const chosen = opened.desktop.showOpenDialog({ kind: 'file', defaultPath })
      // Selects the file before the order changes. The selection must survive the new sorting,
      // because "Open" is expected to return this file.
      await page.getByText('newest.jpg').click()
      // Read before the order is chosen, so the names show the order with which the dialog opened.
      const names = await page.getByRole('option').locator('.name').allTextContents()
      await page.getByLabel('Order').selectOption('Newest first')
      await page.getByRole('button', { name: 'Open', exact: true }).click()
      expect(await chosen).toEqual({ canceled: false, paths: [join(folder, 'newest.jpg')] })
      return names
    }
    expect(await choose(folder)).toEqual(['Day 1', 'newer.jpg', 'newest.jpg', 'old.jpg'])
    // This call names no folder. Both the folder and the order must come from the dialog before.
    expect(await choose()).toEqual(['Day 1', 'newest.jpg', 'newer.jpg', 'old.jpg'])
  })

  it.runIf(process.platform !== 'win32')(
    'lets its user choose photos on a NAS that has no drive letter on Windows',
    async () => {
      // Only Windows opens such an address. Other systems take it for the name of a folder, so the test creates this
      // folder.
      vi.spyOn(process, 'cwd').mockReturnValue(opened.folder)
      // Outside Windows, a backslash is an ordinary character, so this is a single folder whose
      // name looks like a network address. As a relative path, the address leads to it through the
      // simulated working directory.
      const folder = join(opened.folder, String.raw`\\NAS\Photos`)
      mkdirSync(folder)
      writeFileSync(join(folder, 'beach.png'), picture)
      // Applies to one call only. Later calls find no drives again.
      findDrives.mockResolvedValueOnce(['C:\\'])
      const chosen = opened.desktop.showOpenDialog({ kind: 'file', defaultPath: opened.folder })
      await page.getByRole('button', { name: 'Network' }).click()
      // The text lacks the two backslashes at the start, but the expected path has them, so the
      // dialog must add them.
      await page.keyboard.type(String.raw`NAS\Photos`)
      await page.getByRole('button', { name: 'Open' }).click()
      await page.getByText('beach.png').dblclick()
      expect(await chosen).toEqual({ canceled: false, paths: [join(folder, 'beach.png')] })
      // Gives `process.cwd` back to the tests that follow.
      vi.restoreAllMocks()
    },
  )

  it('opens a new folder if its user clicks "Choose" after typing the name, instead of returning the folder around it', async () => {
    const chosen = opened.desktop.showOpenDialog({
      kind: 'folder',
      defaultPath: opened.folder,
      createFolder: true,
      buttonLabel: 'Choose',
    })
    await page.getByRole('button', { name: 'New Folder' }).click()
    await page.keyboard.type('Frame photos')
    // The name is still being typed, so this click creates the folder and goes into it. The dialog
    // stays open, and only the second click returns the folder. The wait in between makes sure
    // that the second click doesn't come too early.
    await page.getByRole('button', { name: 'Choose' }).click()
    await page.getByRole('navigation', { name: 'Folder' }).getByText('Frame photos').waitFor()
    await page.getByRole('button', { name: 'Choose' }).click()
    expect(await chosen).toEqual({ canceled: false, paths: [join(opened.folder, 'Frame photos')] })
  })

  it('runs menu items by key and by mouse', async () => {
    const upload = vi.fn()
    const quiet = vi.fn()
    opened.desktop.setApplicationMenu([
      {
        label: 'File',
        submenu: [
          { label: 'Quick Upload', accelerator: 'CmdOrCtrl+U', click: upload },
          { label: 'Off', accelerator: 'CmdOrCtrl+I', enabled: false, click: quiet },
        ],
      },
    ])
    await page.getByRole('button', { name: 'Menu' }).click()
    await page.getByRole('menuitem', { name: 'File' }).click()
    await page.getByRole('menuitem', { name: 'Quick Upload' }).click()
    await page.keyboard.press('Control+u')
    await page.keyboard.press('Control+i')
    // One call comes from the mouse and one from the keys. The disabled item has a key too, which
    // must do nothing.
    await eventually(() => expect(upload).toHaveBeenCalledTimes(2))
    expect(quiet).not.toHaveBeenCalled()
  })
})

describe('without a display', () => {
  let opened: Awaited<ReturnType<typeof openTestDesktop>>
  let browser: BrowserContext
  let closeBrowser: () => Promise<void>
  let address: string
  let origin: string

  beforeAll(async () => {
    // Without a display, the desktop prints the address for the user's browser. The spy catches
    // this message, because the address contains the secret and the tests have no other way to get
    // it.
    const said = vi.spyOn(console, 'log').mockImplementation(() => {})
    opened = await openTestDesktop(html, { display: 'none' })
    opened.desktop.createWindow(plainWindow)
    address = /http:\S+/.exec(String(said.mock.calls.at(-1)))![0]
    said.mockRestore()
    origin = new URL(address).origin
    ;({ context: browser, close: closeBrowser } = await launchBrowser())
    // This tab stays open as the first of `browser.pages()`, and later tests rely on it. Its visit
    // also gives the browser the cookie with which they can open `origin` without the secret.
    await (await browser.newPage()).goto(address)
  })
  afterAll(async () => {
    await closeBrowser()
    await opened.end()
  })

  it('the page opens in any browser with the secret in the address, and then removes it from there', async () => {
    const page = await browser.newPage()
    await page.goto(address)
    await page.waitForSelector('input')
    // Only the origin is left of the address, so the secret doesn't stay visible in the address
    // bar.
    expect(page.url()).toBe(`${origin}/`)
    expect(opened.desktop.windows()[0]!.loaded).toBe(true)
  })

  it('the first tab stays connected after a second one was opened and closed', async () => {
    const window = opened.desktop.windows()[0]!
    const openBridge = (page: Page) =>
      page.evaluate(async () => {
        // Nothing closes this socket while the tab is open. When the tab is closed, the socket
        // closes with it, and the host can notice that the page is gone.
        const socket = new WebSocket(`ws://${location.host}/bridge`)
        await new Promise((resolve) => (socket.onopen = resolve))
      })
    const [first] = browser.pages()
    await openBridge(first!)
    // Remembers the host's object for the first tab. The second tab takes its place, and `toBe`
    // below checks that the same object returns, not a new one for the same tab.
    const { page } = window
    const second = await browser.newPage()
    await second.goto(origin)
    await openBridge(second)
    expect(window.page).not.toBe(page)
    await second.close()
    await eventually(() => expect(window.page).toBe(page))
    expect(window.loaded).toBe(true)
    const answer = opened.desktop.showMessageBox({ message: 'Still there?', buttons: ['Yes'] }, window)
    await first!.getByRole('button', { name: 'Yes' }).click()
    expect(await answer).toEqual({ response: 0 })
  })

  it('a window can’t be hidden, because its page stays open in the user’s browser', async () => {
    const window = opened.desktop.windows()[0]!
    // With a display, a question for a hidden window gets a window of its own. Here, it must
    // appear in the tab that is already open.
    window.hide()
    const answer = opened.desktop.showMessageBox({ message: 'Seen?', buttons: ['Yes'] })
    await browser.pages()[0]!.getByRole('button', { name: 'Yes' }).click()
    expect(await answer).toEqual({ response: 0 })
  })

  it('a page that may only connect to this computer can’t load from others in any browser', async () => {
    const page = await browser.newPage()
    await page.goto(origin)
    const refused = await page.evaluate(async () => {
      const addresses: string[] = []
      // Names that end in ".invalid" never resolve, so a failed request would prove nothing. This
      // event shows that the page's own policy has blocked the address.
      document.addEventListener('securitypolicyviolation', ({ blockedURI }) => addresses.push(blockedURI))
      new Image().src = 'https://pictures.invalid/1'
      await fetch('https://catalogue.invalid/2').catch(() => {})
      // The two events may arrive in any order, so the test waits for both and then sorts them.
      while (addresses.length < 2) await new Promise((resolve) => setTimeout(resolve, 10))
      return addresses.sort()
    })
    expect(refused).toEqual(['https://catalogue.invalid/2', 'https://pictures.invalid/1'])
  })

  it('the page loads the next window when the first is closed, as after onboarding', async () => {
    opened.desktop.windows()[0]!.close()
    // The test opens no tab for this window. It can load only if a tab of the closed window moves
    // on to it.
    const next = opened.desktop.createWindow(plainWindow)
    await eventually(() => expect(next.loaded).toBe(true))
  })

  it('a page from another port can’t use the server, even in a browser that has the secret', async () => {
    const cookies = new Set<string | undefined>()
    // A second server on this computer that records the cookies of each request. A request without
    // cookies adds `undefined`, so the set must contain nothing else at the end.
    const stranger = createServer(({ headers }, response) => {
      cookies.add(headers.cookie)
      response.end('<!doctype html><body>')
    })
    await new Promise<void>((resolve) => stranger.listen(0, '127.0.0.1', resolve))
    const page = await browser.newPage()
    await page.goto(`http://127.0.0.1:${(stranger.address() as AddressInfo).port}/`)
    const reached = await page.evaluate(async (target) => {
      const image = new Image()
      image.src = `${target}/icon.svg`
      const opened = (path: string) =>
        new Promise((resolve) => {
          const socket = new WebSocket(target.replace('http', 'ws') + path)
          socket.onopen = () => resolve('a socket')
          socket.onerror = () => resolve('nothing')
        })
      return Promise.all([
        image.decode().then(
          () => 'a picture',
          () => 'nothing',
        ),
        fetch(`${target}/ask`, { method: 'POST', mode: 'no-cors', credentials: 'include' }).then(
          ({ type }) => type,
        ),
        opened('/bridge'),
        // The server must refuse this path too, although `new URL` throws an error for it.
        opened('//'),
      ])
    }, origin)
    await page.goto(`http://localhost:${(stranger.address() as AddressInfo).port}/`)
    stranger.close()
    // "opaque" is what `fetch` reports for any answer from another origin in the mode "no-cors",
    // even for a refusal. It only means that the page can't read the answer.
    expect(reached).toEqual(['nothing', 'opaque', 'nothing', 'nothing'])
    // Browsers send a host's cookies to all of its ports. But other servers on this computer must not get the cookie
    // that gives access to Orvella's server.
    expect([...cookies]).toEqual([undefined])
  })

  it('requests without the secret, the right host or the right origin are refused', async () => {
    const [cookie] = await browser.cookies()
    const { host, port } = new URL(origin)
    const addressed = { host }
    const admitted = { ...addressed, cookie: `${cookie!.name}=${cookie!.value}` }
    // Sends requests from Node, because scripts in a browser can't set headers such as `host`,
    // `cookie` or `origin` themselves. `resume` discards the body of the answer, so that the
    // connection doesn't wait for a reader.
    const status = (path: string, headers: Record<string, string>, method = 'GET') =>
      new Promise((resolve, reject) => {
        const call = request(`http://127.0.0.1:${port}${path}`, { headers, method }, (answer) =>
          resolve(answer.resume().statusCode),
        )
        call.on('error', reject).end()
      })
    // The test asks for its own source file, which is sure to exist. The first request has all the
    // right headers and gets the file, so the later refusals must come from what is changed or
    // left out.
    const secretFile = `/local-file/${encodeURIComponent(fileURLToPath(import.meta.url))}`
    expect(await status(secretFile, admitted)).toBe(200)
    for (const path of ['/', '//', '/overlay.js', secretFile, '/?key=guess']) {
      expect(await status(path, addressed), path).toBe(403)
    }
    // If no `host` is given, Node sends the address and port from the URL. The server must refuse
    // this even with the right cookie.
    expect(await status('/', { cookie: admitted.cookie })).toBe(403)
    expect(await status(secretFile, { ...admitted, host: 'elsewhere.example:80' })).toBe(403)
    expect(await status(secretFile, { ...admitted, origin: 'http://127.0.0.1:1' })).toBe(403)
    // Browsers send this value if a page from another port of the same host makes the request.
    expect(await status(secretFile, { ...admitted, 'sec-fetch-site': 'same-site' })).toBe(403)
    // This request has the host and the cookie, but not the `origin` header that browsers send
    // with a POST request.
    expect(await status('/ask', admitted, 'POST')).toBe(403)
    expect(await status('/launch', {}, 'POST')).toBe(403)

    // This path begins with "//". If the server took "x" for a host name, it would send the picture.
    const folder = join(opened.folder, 'f')
    mkdirSync(`${folder}@x/local-file`, { recursive: true })
    writeFileSync(`${folder}@x/local-file/a.png`, picture)
    // Read as an address, this has the user "aaaaaaaaa", the folder as password, the host "x" and
    // the path "/local-file/a.png". The part up to the colon has 12 characters, as many as
    // "/local-file/". A server that checked the parsed path, but cut 12 characters off the raw
    // one, would arrive at the picture created above.
    const disguised = `//aaaaaaaaa:${encodeURIComponent(folder)}@x/local-file/a.png`
    // The headers are right, so the answer is "not found" instead of "refused".
    expect(await status(disguised, admitted)).toBe(404)
  })
})

describe('a second launch', () => {
  it('ends, and the first copy gets its command line', async () => {
    const first = await openTestDesktop(html, { display: 'none' })
    const heard = vi.fn()
    first.desktop.on('second-instance', heard)
    // The shared data folder makes this a second launch of the same application. With a folder of
    // its own, it would be independent of the first.
    const second = await openTestDesktop(html, { userData: first.folder })
    expect([first.isOnly, second.isOnly]).toEqual([true, false])
    await eventually(() => expect(heard).toHaveBeenCalledWith(['--first'], false))
    await first.end()
  })

  const move = (app: string) => renameSync(app, `${app} elsewhere`)
  it.each([
    ['moved', move],
    ['moved, and that runs from source code', move, false],
    ['replaced', (app: string) => utimesSync(join(app, 'overlay.js'), 0, 0)],
    [
      'on a drive that fails',
      (app: string) => {
        // The folder has to move away first, because the link takes over its name.
        move(app)
        // A link to itself gives another error than a missing folder.
        symlinkSync(app, app)
      },
    ],
  ])('opens instead of a running copy whose folder was %s', async (_name, change, isPackaged = true) => {
    const app = join(mkdtempSync(join(tmpdir(), 'copy-')), 'app')
    mkdirSync(app)
    writeFileSync(join(app, 'overlay.js'), '')
    const first = await openTestDesktop(html, { app, isPackaged, display: 'none' })
    // The first copy makes room by quitting in this listener. Only then can the second launch
    // become the only copy.
    first.desktop.on('launch-after-move', () => first.desktop.quit())
    const launch = () => openTestDesktop(html, { userData: first.folder, display: 'none' })
    // Before the change, a launch must still give way to the running copy. This shows that the
    // later result comes from the change alone.
    expect((await launch()).isOnly).toBe(false)
    change(app)
    const second = await launch()
    expect([first.ended.code, second.isOnly]).toEqual([0, true])
    await second.end()
  })

  it('opens instead of a running copy of an older version, but not of a newer one', async () => {
    const launch = (version: string, userData?: string) =>
      openTestDesktop(html, { version, display: 'none', ...(userData && { userData }) })
    const first = await launch('1.0.80')
    first.desktop.on('launch-of-newer-version', () => first.desktop.quit())
    // Compared as text, "1.0.100" would come before "1.0.80". The versions must be compared number
    // by number, as 100 and 80.
    const second = await launch('1.0.100', first.folder)
    second.desktop.on('launch-of-newer-version', () => second.desktop.quit())
    // The second copy would quit too if it heard of a newer version. It keeps running, because
    // 1.0.80 is older than 1.0.100.
    const third = await launch('1.0.80', first.folder)
    expect([first.ended.code, second.isOnly, third.isOnly]).toEqual([0, true, false])
    await second.end()
  })

  it('waits if the first copy is still ending, and then opens at the same address', async () => {
    const first = await openTestDesktop(html, { display: 'none' })
    const port = readFileSync(join(first.folder, 'port'), 'utf8')
    let finish = () => {}
    // Keeps the first copy in the state between quitting and the end of its process until the test
    // calls `finish`.
    first.desktop.finishBeforeExit(new Promise<void>((resolve) => (finish = resolve)))
    first.desktop.quit()
    const opened = vi.fn()
    const launch = openTestDesktop(html, { userData: first.folder, display: 'none' })
    void launch.then(opened)
    // Waits longer than a launch needs to find out that another program uses the port.
    await new Promise((resolve) => setTimeout(resolve, 2000))
    // The second launch must neither give up nor open at another address in the meantime.
    expect(opened).not.toHaveBeenCalled()
    finish()
    const second = await launch
    expect([first.ended.code, second.isOnly]).toEqual([0, true])
    // Browsers keep a page's stored data by origin, and the port is part of the origin. With
    // another port, the page would no longer find its data.
    expect(readFileSync(join(second.folder, 'port'), 'utf8')).toBe(port)
    await second.end()
  })
})

it('after the application has quit, its process ends only when the last work is done', async () => {
  const { desktop, ended, end } = await openTestDesktop('')
  let finish = () => {}
  desktop.finishBeforeExit(new Promise<void>((resolve) => (finish = resolve)))
  // Work that fails counts as done. It must neither keep the process running nor change its exit
  // code, which is expected to be 0 below.
  desktop.finishBeforeExit(Promise.reject(new Error('No network')))
  desktop.quit()
  await new Promise((resolve) => setTimeout(resolve, 100))
  // The first promise is still open, so the process must not have ended.
  expect(ended.code).toBeNull()
  finish()
  await eventually(() => expect(ended.code).toBe(0))
  await end()
})

const locksProfiles = process.platform !== 'win32'
it.runIf(locksProfiles)(
  'a window opens even if a crashed browser has left a lock with an earlier name of this computer',
  async () => {
    const userData = mkdtempSync(join(tmpdir(), 'crashed-'))
    mkdirSync(join(userData, 'window'))
    // The lock is a symbolic link whose target consists of a computer's name and a process number.
    // The number belongs to this test, which is running, so only the foreign name can show that
    // the lock is out of date.
    symlinkSync(`elsewhere-${process.pid}`, join(userData, 'window', 'SingletonLock'))
    const opened = await openTestDesktop(html, { userData })
    const window = opened.desktop.createWindow(plainWindow)
    await eventually(() => expect(window.loaded).toBe(true))
    await opened.end()
  },
)

it('a window that the user closes while Orvella is starting can be opened again', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'early-'))
  const size = { width: 1000, height: 700 }
  writeFileSync(
    join(userData, 'windows.json'),
    JSON.stringify({ screen: { left: 0, top: 0, ...size }, size }),
  )
  const opened = await openTestDesktop(html, { userData })
  // Opens the browser before a window object exists. When the page is closed below, no listener
  // for "close" can hear of it yet.
  await opened.desktop.startBrowserEarly([])
  const tools = async (path: string) => fetch(`${devToolsAddress(userData)}/json/${path}`)
  await eventually(async () => {
    // While the list is still empty, `page` is undefined and the next line throws, so `eventually`
    // tries again. The page is closed only once it shows the entry address.
    const [page] = (await (await tools('list')).json()) as { id: string; url: string }[]
    expect(page!.url).toContain('/enter/')
    await tools(`close/${page!.id}`)
  })
  await eventually(async () => expect(await (await tools('list')).json()).toEqual([]))

  const window = opened.desktop.createWindow(plainWindow)
  window.on('close', (event) => {
    event.preventDefault()
    window.hide()
  })
  // The window becomes hidden only through the listener above. So the window must learn of the
  // early closing after it was created, instead of opening a page that its user has closed.
  await eventually(() => expect(window.visible).toBe(false))
  window.show()
  await eventually(() => expect([window.visible, window.loaded]).toEqual([true, true]))
  await opened.end()
})

it('a window whose page still has work to finish is minimised instead of closed', async () => {
  const opened = await openTestDesktop(html)
  const window = opened.desktop.createWindow(plainWindow)
  const loads = vi.fn()
  window.on('load-finished', loads)
  await eventually(() => expect(loads).toHaveBeenCalledTimes(1))
  // The host can reload a page with unfinished work. After the reload, unfinished work must still keep the user from
  // closing the window.
  window.reload()
  await eventually(() => expect(loads).toHaveBeenCalledTimes(2))
  // Doesn't use Playwright, because it would answer the browser's question whether to leave the page.
  const [target] = (await (await fetch(`${devToolsAddress(opened.folder)}/json/list`)).json()) as {
    webSocketDebuggerUrl: string
  }[]
  const page = new Driver(target!.webSocketDebuggerUrl)
  await new Promise((resolve) => page.on('open', resolve))
  const expression = "addEventListener('beforeunload', (event) => event.preventDefault())"
  // Browsers ignore `beforeunload` on a page that its user has never touched. `userGesture` makes
  // the script count as such a touch.
  const params = { expression, userGesture: true }
  // Listens before the command is sent, so that the answer can't be missed. The page may be closed
  // only after its listener is in place.
  const listens = new Promise((resolve) => page.once('message', resolve))
  page.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }))
  await listens
  // The spy only watches. The real method still runs, so the window does become minimised.
  const minimize = vi.spyOn(window, 'minimize')
  page.send(JSON.stringify({ id: 2, method: 'Page.close' }))
  await eventually(() => expect(minimize).toHaveBeenCalled())
  await eventually(() => expect(window.minimized).toBe(true))
  expect([window.visible, window.loaded]).toEqual([true, true])
  page.terminate()
  // Orvella must be able to quit although the page still has unfinished work.
  await opened.end()
})

describe('a hidden window', () => {
  it('keeps its page running, also during a question, and shows it again with its stored data', async () => {
    const opened = await openTestDesktop(html)
    const window = opened.desktop.createWindow(plainWindow)
    window.on('close', (event) => {
      event.preventDefault()
      window.hide()
    })
    // Hiding and showing the window replace the browser page, so a Playwright connection to the
    // earlier page is of no more use. The test connects anew after each change.
    const connectWhenLoaded = async () => {
      await eventually(() => expect(window.loaded).toBe(true))
      return connectPlaywright(opened.folder)
    }
    const seen = await connectWhenLoaded()
    await seen.page.evaluate("localStorage.setItem('tv', 'Living Room')")
    const port = new URL(seen.page.url()).port
    // Closes the page as its user would. The listener above then hides the window instead of
    // letting it close.
    await seen.page.close()
    await eventually(() => expect(window.visible).toBe(false))

    const hidden = await connectWhenLoaded()
    expect(await hidden.page.evaluate("localStorage.getItem('tv')")).toBe('Living Room')
    // The stored data belongs to the origin, which includes the port, so the hidden page must use
    // the same one.
    expect(new URL(hidden.page.url()).port).toBe(port)
    // A Chrome without windows calls itself "HeadlessChrome" by default. The page must not be able
    // to notice the difference, nor the servers that it talks to.
    expect(await hidden.page.evaluate('navigator.userAgent')).not.toContain('Headless')

    // Marks this page. If the question reloaded or replaced it, the title would be gone when it is
    // checked below.
    await hidden.page.evaluate("document.title = 'Waiting for the answer'")
    const answer = opened.desktop.showMessageBox({ message: 'Download?', buttons: ['Cancel', 'Download'] })
    // The hidden page has no window in which its user could see the question, so the question
    // opens as a page of its own. This takes a while, so connecting is tried repeatedly.
    const question = await eventually(() => connectPlaywright(opened.folder, 'questions'))
    // The click also closes the dialog's window, so Playwright may report that the click has failed.
    await question.page
      .getByRole('button', { name: 'Download' })
      .click()
      .catch(() => {})
    expect(await answer).toEqual({ response: 1 })
    expect(await hidden.page.title()).toBe('Waiting for the answer')

    window.show()
    // Directly after `show`, `loaded` is still true for the hidden page. Without this wait, the
    // test could connect to the page that is about to go.
    await eventually(() => expect(window.loaded).toBe(false))
    const back = await connectWhenLoaded()
    expect(await back.page.evaluate("localStorage.getItem('tv')")).toBe('Living Room')
    await opened.end()
  })

  it.each([
    ['at once', false],
    ['after it has closed its pages', true],
  ])('starts no new browser if the system quits the browser at shutdown, %s', async (_when, closesPages) => {
    const opened = await openTestDesktop(html)
    const starts = vi.spyOn(BrowserProcess, 'start')
    const window = opened.desktop.createWindow(plainWindow)
    window.on('close', (event) => {
      event.preventDefault()
      window.hide()
    })
    await eventually(() => expect(window.loaded).toBe(true))
    const tools = async (path: string) =>
      (await fetch(`${devToolsAddress(opened.folder)}/json/${path}`)).text()
    // This is the address of the whole browser instead of one page. The connection survives when
    // the page is closed, and can then still send `Browser.close`.
    const { webSocketDebuggerUrl } = JSON.parse(await tools('version')) as { webSocketDebuggerUrl: string }
    const browser = new Driver(webSocketDebuggerUrl)
    await new Promise((resolve) => browser.on('open', resolve))
    // Closing the page first looks as if the user had closed the window, which normally moves the
    // page to a hidden browser. The end of the whole browser must prevent this.
    if (closesPages) {
      const [page] = JSON.parse(await tools('list')) as { id: string }[]
      await tools(`close/${page!.id}`)
    }
    browser.send(JSON.stringify({ id: 1, method: 'Browser.close' }))
    await eventually(() => expect(window.visible).toBe(false))
    // Waits longer than Orvella needs to start a browser for the hidden page.
    await new Promise((resolve) => setTimeout(resolve, 2000))
    // The single call is the start for `createWindow`. The window must still be able to start
    // another browser when it's shown again.
    expect(starts).toHaveBeenCalledOnce()

    window.show()
    await eventually(() => expect(window.loaded).toBe(true))
    starts.mockRestore()
    await opened.end()
  })

  it.each([
    ['beside it', { left: 4000, top: 100, width: 700, height: 500 }],
    ['a larger one', { left: 1500, top: 700, width: 900, height: 600 }],
  ])(
    'reappears within the remaining screen after its own screen, %s, was unplugged',
    async (_place, bounds) => {
      const opened = await openTestDesktop(html)
      // The window stays hidden until it has its new bounds, so that its first appearance already
      // has to correct them. The second case begins at 1500, 700 and reaches to 2400, 1300, so it
      // may overlap the remaining screen in part.
      const window = opened.desktop.createWindow({ ...plainWindow, show: false })
      window.bounds = bounds
      window.show()
      await eventually(() => expect(window.loaded).toBe(true))
      const { page } = await connectPlaywright(opened.folder)
      await eventually(async () =>
        expect(
          await page.evaluate(
            'screenX >= 0 && screenX + outerWidth <= screen.width && screenY + outerHeight <= screen.height',
          ),
        ).toBe(true),
      )
      await opened.end()
    },
  )

  it('will reappear on the screen on which it was maximised', async () => {
    const opened = await openTestDesktop(html)
    const window = opened.desktop.createWindow(plainWindow)
    await eventually(() => expect(window.loaded).toBe(true))
    const { page } = await connectPlaywright(opened.folder)
    const browser = await page.context().newCDPSession(page)
    const second = { left: 1920, top: 0, width: 2560, height: 1440 }
    // Playwright's types don't include this command, so the casts keep the compiler from rejecting
    // it.
    await browser.send('Emulation.addScreen' as never, second as never)
    const { windowId } = await browser.send('Browser.getWindowForTarget')
    // The second screen begins at 1920, so a left edge of 2000 puts the window on it.
    await browser.send('Browser.setWindowBounds', { windowId, bounds: { left: 2000 } })
    window.maximize()
    // The window keeps its normal size and is centred on the second screen: 1920 + (2560 - 1000) /
    // 2 = 2700 and (1440 - 700) / 2 = 370. The bounds of the maximised window are not kept,
    // because the window would then have no smaller size to return to.
    await eventually(() => expect(window.bounds).toEqual({ left: 2700, top: 370, width: 1000, height: 700 }))
    await opened.end()
  })

  it('runs no browser while its page is unloaded, and stays hidden when the page is loaded again', async () => {
    const opened = await openTestDesktop(html)
    const window = opened.desktop.createWindow(plainWindow)
    const connectWhenLoaded = async () => {
      await eventually(() => expect(window.loaded).toBe(true))
      return connectPlaywright(opened.folder)
    }
    const { page } = await connectWhenLoaded()
    await page.evaluate("localStorage.setItem('tv', 'Living Room')")
    // The window is still visible, so this call must change nothing. The same call after `hide`
    // does unload the page.
    window.unloadPageIfHidden()
    expect(window.loaded).toBe(true)
    window.hide()
    window.unloadPageIfHidden()
    // The DevTools address belongs to the browser process. Once it can't be reached, the process
    // has ended, not just its page.
    await eventually(() => expect(fetch(`${devToolsAddress(opened.folder)}/json/list`)).rejects.toThrow())
    expect(window.loaded).toBe(false)

    window.loadPageIfUnloaded()
    const hidden = await connectWhenLoaded()
    // The browser has ended in between, so this value can only come from the profile on the disk.
    expect(await hidden.page.evaluate("localStorage.getItem('tv')")).toBe('Living Room')
    expect(window.visible).toBe(false)
    await opened.end()
  })
})
