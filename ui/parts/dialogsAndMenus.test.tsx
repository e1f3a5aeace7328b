// @vitest-environment jsdom
import { useRef, useState } from 'react'
import { act, cleanup, fireEvent, render, screen, waitForElementToBeRemoved } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import toast from 'react-hot-toast'
import { afterEach, expect, test, vi } from 'vitest'
import { ConfirmModal } from './ConfirmModal'
import { Dialog } from './Dialog'
import { HeaderActionMenu } from './HeaderActionMenu'
import { useTakeFocusOfReplacedElement } from './hooks/useTakeFocusOfReplacedElement'
import { ignoreStrayDoubleClicks } from '../window/ignoreStrayDoubleClicks'
import { Segments } from './Segments'
import { Select } from './Select'

// Queries on `screen` search the whole document, so a dialog left over from one test would be
// found by the next.
afterEach(cleanup)

/**
 * A button with the question it opens. Confirming doesn't close the question, only cancelling
 * does, so tests can look at the dialog after a confirmation. The result of `onConfirm` is passed
 * on, which lets the dialog wait for a promise.
 */
function Question({ onConfirm }: { onConfirm?: () => unknown }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <button onClick={() => setOpen(true)}>Remove…</button>
      <ConfirmModal
        isOpen={isOpen}
        title={isOpen ? 'Delete "Trips"?' : ''}
        message="This can't be undone."
        confirmLabel="Delete"
        confirmVariant="danger"
        onConfirm={() => onConfirm?.()}
        onCancel={() => setOpen(false)}
      />
    </>
  )
}

test('a dialog takes the focus, keeps it when Tab is pressed, and returns it when it closes', async () => {
  const user = userEvent.setup()
  render(<Question />)
  await user.click(screen.getByText('Remove…'))
  expect(document.activeElement).toBe(screen.getByText('Cancel'))

  // The order is Close, Cancel, Delete. Two steps from Cancel therefore pass the end and arrive at
  // Close, and one step back from there leads to Delete.
  await user.tab()
  await user.tab()
  expect(document.activeElement).toBe(screen.getByLabelText('Close'))
  await user.tab({ shift: true })
  expect(document.activeElement).toBe(screen.getByText('Delete'))

  await user.keyboard('{Escape}')
  expect(screen.getByText('Cancel')).toBeTruthy()
  await user.click(screen.getByText("This can't be undone."))
  await user.click(screen.getByText('Cancel'))
  expect(document.activeElement).toBe(screen.getByText('Remove…'))
  // `Question` passes an empty title as soon as it is closed, so the closing dialog must have kept
  // the last title for the time until it disappears.
  expect(screen.getByText('Delete "Trips"?')).toBeTruthy()
  await waitForElementToBeRemoved(() => screen.queryByRole('dialog'))
})

test('Tab stays in a dialog that ends with a choice of which the first option is chosen', async () => {
  const options = ['Off', 'On'].map((value) => ({ value, label: value }))
  render(
    <>
      <Dialog isOpen title="Crop and adjust" onClose={() => {}}>
        <Segments<string> label="Mat" value="Off" options={options} onChange={() => {}} />
      </Dialog>
      <button>Menu</button>
    </>,
  )
  screen.getByLabelText('Close').focus()
  // "On" comes last in the dialog, but Tab skips it because it isn't the chosen option. The dialog
  // must therefore treat "Off" as its end, or the focus would move on to the Menu button outside.
  for (const next of ['Off', 'Close', 'Off']) {
    await userEvent.tab()
    expect(document.activeElement).toBe(screen.getByLabelText(next))
  }
})

test('Escape in an open list of options does not close the dialog around it', () => {
  const close = vi.fn()
  render(
    <Dialog isOpen title="Which collection?" onClose={close}>
      <Select value="sea" options={[{ value: 'sea', label: 'Sea' }]} onChange={() => {}} />
    </Dialog>,
  )
  // The target tells the two cases apart: in an open list the key press comes from an option, in a
  // closed one from the select itself.
  fireEvent.keyDown(screen.getByRole('option'), { key: 'Escape' })
  expect(close).not.toHaveBeenCalled()
  fireEvent.keyDown(screen.getByRole('combobox'), { key: 'Escape' })
  expect(close).toHaveBeenCalled()
})

test.each([
  ['', () => {}],
  // Browsers take the focus from a control that becomes disabled, for example while a TV connects.
  [', also if a dialog’s button has lost it', (button: HTMLElement) => button.blur()],
])(
  'after several dialogs in a row, the focus returns to the button that opened the first one%s',
  async (_, onChosen) => {
    const user = userEvent.setup()
    function Steps() {
      // Going from 1 to 2 closes the first dialog and opens the second in the same update. At that
      // moment the focus is in a dialog that is about to disappear, so the second one can't simply
      // return it to where it was.
      const [step, setStep] = useState(0)
      return (
        <>
          <button onClick={() => setStep(1)}>Send</button>
          <Dialog isOpen={step === 1} title="Which TV?" onClose={() => {}}>
            <button
              onClick={({ currentTarget }) => {
                // Runs before the step changes, so that in the second case no button has the focus
                // when the next dialog opens.
                onChosen(currentTarget)
                setStep(2)
              }}
            >
              Hall
            </button>
          </Dialog>
          <Dialog isOpen={step === 2} title="How?" onClose={() => setStep(0)} />
        </>
      )
    }
    render(<Steps />)
    await user.click(screen.getByText('Send'))
    await user.click(screen.getByText('Hall'))
    // Waits until the first dialog has gone, so that its button can't be what receives the focus.
    await waitForElementToBeRemoved(() => screen.queryByText('Hall'))
    await user.keyboard('{Escape}')
    expect(document.activeElement).toBe(screen.getByText('Send'))
  },
)

test('an element that replaces a focused button takes over its focus, but not that of another control', async () => {
  const user = userEvent.setup()
  // The `tabIndex` of -1 lets a script focus the element, although Tab doesn't reach it.
  function Successor() {
    const place = useRef<HTMLDivElement>(null)
    useTakeFocusOfReplacedElement(place)
    return <div ref={place} tabIndex={-1} role="status" />
  }
  function Connection() {
    // The button is replaced 20 ms after the click, which leaves the second half of the test time
    // to move the focus elsewhere first.
    const [isConnecting, setConnecting] = useState(false)
    return isConnecting ? (
      <Successor />
    ) : (
      <button onClick={() => setTimeout(setConnecting, 20, true)}>Connect</button>
    )
  }
  const { unmount } = render(<Connection />)
  await user.click(screen.getByText('Connect'))
  const successor = await screen.findByRole('status')
  expect(document.activeElement).toBe(successor)
  // Removes the first status, because `findByRole` below would otherwise find it at once, before
  // the second button is replaced.
  unmount()

  render(<input />)
  render(<Connection />)
  await user.click(screen.getByText('Connect'))
  await user.click(screen.getByRole('textbox'))
  await screen.findByRole('status')
  expect(document.activeElement).toBe(screen.getByRole('textbox'))
})

test('a click on the backdrop closes a dialog, a drag that only ends there does not', async () => {
  const user = userEvent.setup()
  render(<Question />)
  await user.click(screen.getByText('Remove…'))
  const backdrop = screen.getByRole('dialog').parentElement!
  const text = screen.getByText("This can't be undone.")
  // When a press and its release hit different elements, the click goes to their closest common
  // ancestor, here the backdrop. The target of the click alone therefore doesn't show that the
  // press began inside the dialog.
  await user.pointer([
    { target: text, keys: '[MouseLeft>]' },
    { target: backdrop, keys: '[/MouseLeft]' },
  ])
  // The focus returns to this button when the dialog closes, so its absence there shows that the
  // dialog is still open.
  expect(document.activeElement).not.toBe(screen.getByText('Remove…'))
  await user.click(backdrop)
  expect(document.activeElement).toBe(screen.getByText('Remove…'))
})

test('if a double-click opens a dialog, its second click neither closes nor answers that dialog', async () => {
  const user = userEvent.setup()
  const onConfirm = vi.fn()
  render(<Question onConfirm={onConfirm} />)
  // Functions instead of elements, because the dialog isn't open yet when the list is made. The
  // two places are those where a second click would close the dialog or confirm the question.
  for (const under of [() => screen.getByRole('dialog').parentElement!, () => screen.getByText('Delete')]) {
    await user.click(screen.getByText('Remove…'))
    // A `detail` of 2 marks the second click of a double-click. `fireEvent` returns false if the
    // event's default action was prevented, which here keeps the press from taking the focus away
    // from Cancel.
    const pressed = fireEvent.mouseDown(under(), { detail: 2 })
    fireEvent.click(under(), { detail: 2 })
    expect(pressed).toBe(false)
    expect(document.activeElement).toBe(screen.getByText('Cancel'))
    expect(onConfirm).not.toHaveBeenCalled()
    await user.click(screen.getByText('Cancel'))
  }
})

test('a second click on the confirming button does nothing until the work of the first one has ended', async () => {
  const user = userEvent.setup()
  let end = () => {}
  // Each call stores its own `resolve` in `end`, so the test decides when the work ends.
  const onConfirm = vi.fn(() => new Promise<void>((resolve) => (end = resolve)))
  render(<Question onConfirm={onConfirm} />)
  await user.click(screen.getByText('Remove…'))
  await user.dblClick(screen.getByText('Delete'))
  expect(onConfirm).toHaveBeenCalledOnce()

  // The asynchronous `act` lets the code that waits for the promise run and React render the
  // result. Without it, the next click could still meet a busy button.
  await act(async () => end())
  await user.click(screen.getByText('Delete'))
  expect(onConfirm).toHaveBeenCalledTimes(2)
})

test('a question that is opened again can be confirmed while the work of the last one is still running', async () => {
  const user = userEvent.setup()
  // This promise never settles, so the second round can succeed only if the new opening doesn't
  // inherit the busy state of the last one.
  const onConfirm = vi.fn(() => new Promise<void>(() => {}))
  render(<Question onConfirm={onConfirm} />)
  for (const times of [1, 2]) {
    await user.click(screen.getByText('Remove…'))
    await user.click(screen.getByText('Delete'))
    expect(onConfirm).toHaveBeenCalledTimes(times)
    await user.click(screen.getByText('Cancel'))
    await waitForElementToBeRemoved(() => screen.queryByText('Delete'))
  }
})

test('the first Escape closes an open menu, the second one the dialog below it', async () => {
  const user = userEvent.setup()
  const onClose = vi.fn()
  render(
    <Dialog isOpen title="Art" onClose={onClose}>
      <HeaderActionMenu items={[{ key: 'show', label: 'Show', onClick: () => {} }]} />
    </Dialog>,
  )
  await user.click(screen.getByLabelText('Actions'))
  await user.keyboard('{Escape}')
  expect(onClose).not.toHaveBeenCalled()
  // The focus must be back inside the dialog, because the second Escape is sent to the focused
  // element and reaches the dialog from there.
  expect(document.activeElement).toBe(screen.getByLabelText('Actions'))
  await user.keyboard('{Escape}')
  expect(onClose).toHaveBeenCalledOnce()
})

test('a menu closes before the chosen action runs, and shows one error if the action fails', async () => {
  const user = userEvent.setup()
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  const expanded = () => screen.getByLabelText('Actions').getAttribute('aria-expanded')
  let wasExpanded: string | null = null
  render(
    <HeaderActionMenu
      items={[
        { key: 'wait', label: 'Wait', disabled: true, onClick: () => {} },
        {
          key: 'send',
          label: 'Send',
          onClick: async () => {
            // Gives React the chance to render the closed menu before `aria-expanded` is read.
            await Promise.resolve()
            wasExpanded = expanded()
            throw new Error('No TV')
          },
        },
      ]}
    />,
  )
  await user.click(screen.getByLabelText('Actions'))
  await user.click(screen.getByText('Wait'))
  // A click on a disabled item leaves the menu open.
  expect(expanded()).toBe('true')
  await user.click(screen.getByText('Send'))
  expect(wasExpanded).toBe('false')
  // The user gets a general text, not the "No TV" of the thrown error, and gets it once.
  expect(told).toHaveBeenCalledExactlyOnceWith("Couldn't complete that action")
})

test('a double-click opens a menu, or chooses an item once and presses nothing below the menu', async () => {
  const user = userEvent.setup()
  const [onPause, onOpen] = [vi.fn(), vi.fn()]
  ignoreStrayDoubleClicks()
  render(
    <>
      <HeaderActionMenu items={[{ key: 'pause', label: 'Pause', onClick: onPause }]} />
      <button onClick={onOpen}>Below</button>
    </>,
  )
  const button = screen.getByLabelText('Actions')
  // If both clicks switched the menu, the second would close it again.
  await user.dblClick(button)
  expect(button.getAttribute('aria-expanded')).toBe('true')

  await user.click(screen.getByText('Pause'))
  // Choosing an item closes the menu, so the second click of a double-click lands on whatever was
  // below it. The event is sent directly to set its `detail` to 2.
  fireEvent.click(screen.getByText('Below'), { detail: 2 })
  expect([onPause.mock.calls.length, onOpen.mock.calls.length]).toEqual([1, 0])
  // A normal click on the same button must still work.
  await user.click(screen.getByText('Below'))
  expect(onOpen).toHaveBeenCalledOnce()
})

test('a menu without visible actions has no button', () => {
  // The list isn't empty, but its one item is hidden, so the length of `items` alone can't decide
  // whether the button appears.
  render(<HeaderActionMenu items={[{ key: 'a', label: 'A', hidden: true, onClick: () => {} }]} />)
  expect(screen.queryByRole('button')).toBeNull()
})
