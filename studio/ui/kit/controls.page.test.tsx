/*
 * Runs the kit's controls in a real browser, with real focus, layout and mostly real input. Small
 * hosts hold the values as an owner would, and `recordCalls` notes live changes, commits and
 * cancels in one list, so that a test can check their order and number. Where real input can't
 * reach a case, such as a blur during a held key, events are dispatched by hand.
 */
import { type ReactNode, useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { drawLater, tellView } from '@/base/late-views'
import { ColorField } from './color-field'
import { Dialog, DialogContent, DialogTitle, DialogTrigger } from './dialog'
import {
  ContextMenu,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from './dropdown-menu'
import { attachFadingStrip } from './fading-strip'
import { NumberField } from './number-field'
import { Popover, PopoverContent, PopoverTrigger } from './popover'
import { CompactChoice, CompactSelectTrigger, Select, SelectContent, SelectItem } from './select'
import { Slider } from './slider'
import './theme.css'
import { TooltipProvider } from './tooltip'

/**
 * Made anew before each test; the tests render into it.
 */
let root: Root

beforeEach(() => {
  const element = document.body.appendChild(document.createElement('div'))
  root = createRoot(element)
})
afterEach(() => {
  // Unmounting comes first, so that React takes its own nodes and portals away before the body is
  // emptied of what tests added by hand.
  root.unmount()
  document.body.replaceChildren()
})

/** The order in which a control told of its changes. */
function recordCalls() {
  const calls: unknown[][] = []
  // Without a value just the name is noted, so a cancel reads `['cancel']`.
  const note = (name: string) => (value?: unknown) =>
    void calls.push(value === undefined ? [name] : [name, value])
  return { calls, live: note('live'), commit: note('commit'), cancel: note('cancel') }
}

interface NumberHostProps {
  start?: number | 'mixed'
  liveTyping?: boolean
  /** Its owner shows the live changes, as most do. */
  followsLive?: boolean
  record: ReturnType<typeof recordCalls>
}

/**
 * Keeps the value as an owner does: a commit is taken over, a live change just with `followsLive`.
 */
function NumberHost({ start = 10, liveTyping, followsLive, record }: NumberHostProps) {
  const [value, setValue] = useState(start)
  return (
    <NumberField
      label="Width"
      unit="px"
      min={0}
      max={100}
      value={value}
      liveTyping={liveTyping}
      onLiveChange={(next) => {
        record.live(next)
        if (followsLive) setValue(next)
      }}
      onCommit={(next) => {
        record.commit(next)
        setValue(next)
      }}
      onCancel={() => {
        record.cancel()
        // Goes back to `start`, not to the last commit.
        setValue(start)
      }}
    />
  )
}

/**
 * Takes over live values, since otherwise a repeated key would step from 10 again. A commit needs
 * no state of its own, as the live change before it has set the value.
 */
function SliderHost({ record }: Pick<NumberHostProps, 'record'>) {
  const [value, setValue] = useState(10)
  const show = (next: number) => {
    record.live(next)
    setValue(next)
  }
  return <Slider label="Volume" value={value} onLiveChange={show} onCommit={record.commit} />
}

/**
 * Opens the menu at a fixed point and not at the pointer's, so the test can compare positions.
 */
function MenuHost() {
  const [at, setAt] = useState<{ x: number; y: number } | null>(null)
  return (
    <>
      <button type="button" onClick={() => setAt({ x: 120, y: 80 })}>
        Row
      </button>
      <ContextMenu at={at} onClose={() => setAt(null)}>
        <DropdownMenuItem>Paste</DropdownMenuItem>
      </ContextMenu>
    </>
  )
}

test('a slider commits once for a key that is held down', async () => {
  const { calls, ...record } = recordCalls()
  root.render(<SliderHost record={{ calls, ...record }} />)
  const thumb = page.getByRole('slider', { name: 'Volume' })
  await expect.element(thumb).toBeVisible()
  ;(thumb.element() as HTMLElement).focus()
  // Three keydowns and one release: three live changes, but a single commit.
  await userEvent.keyboard('{ArrowRight>3/}')
  // This key stays down, so the commit of 12 has to come from the loss of focus below.
  await userEvent.keyboard('{ArrowLeft>}')
  // React hears `onBlur` through `focusout`, which bubbles.
  thumb.element().dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  expect(calls).toEqual([
    ['live', 11],
    ['live', 12],
    ['live', 13],
    ['commit', 13],
    ['live', 12],
    ['commit', 12],
  ])
})

describe('a number field', () => {
  // The record is made for each field, so calls don't mix between tests.
  function mountField(options: Omit<NumberHostProps, 'record'> = {}) {
    const record = recordCalls()
    root.render(<NumberHost record={record} {...options} />)
    return { calls: record.calls, field: page.getByRole('spinbutton', { name: 'Width' }) }
  }

  // Presses at x 0 and moves to the given places. The release is left to the caller, who may do
  // something in between.
  const drag = (element: Element, ...moves: number[]) => {
    const send = (type: string, x: number, init: PointerEventInit = {}) => {
      const event = new PointerEvent(type, {
        bubbles: true,
        cancelable: true,
        pointerId: 1,
        clientX: x,
        ...init,
      })
      element.dispatchEvent(event)
    }
    const box = element.closest('[data-slot=number-field]') as HTMLElement
    // The pointer is made up, and a browser can refuse to capture one that isn't active.
    box.setPointerCapture = () => {}
    box.hasPointerCapture = () => false
    send('pointerdown', 0)
    for (const x of moves) send('pointermove', x)
    // Lets go at the last place, so that the release adds no movement.
    return { release: () => send('pointerup', moves.at(-1) ?? 0) }
  }

  test('is dragged within its limits and committed once', async () => {
    const { calls, field } = mountField()
    await expect.element(field).toHaveValue('10\u00a0px')
    // From 10, a move of 2 is too small to count and 5 gives 15. At 200 the value stops at 100,
    // and going back by 20 gives 80 at once: the way beyond the limit isn't owed.
    drag(field.element(), 2, 5, 200, 180).release()
    expect(calls).toEqual([
      ['live', 15],
      ['live', 100],
      ['live', 80],
      ['commit', 80],
    ])
    // A drag must not leave the field in typing mode.
    await expect.element(field).not.toHaveFocus()
  })

  test('forgets a drag on Escape', async () => {
    const { calls, field } = mountField()
    await expect.element(field).toBeVisible()
    const { release } = drag(field.element(), 20)
    await userEvent.keyboard('{Escape}')
    // The release after Escape must not commit the 30 that was already shown live.
    release()
    expect(calls).toEqual([['live', 30], ['cancel']])
    await expect.element(field).toHaveValue('10\u00a0px')
  })

  test('is typed into after a click; Enter commits within the limits, Escape and nonsense do not', async () => {
    const { calls, field } = mountField()
    await field.click()
    await userEvent.keyboard('250{Enter}')
    // 250 is beyond the maximum and is committed as 100.
    expect(calls).toEqual([['commit', 100]])
    await expect.element(field).toHaveValue('100\u00a0px')
    await field.click()
    // Without `liveTyping` the owner was told nothing, so Escape has nothing to cancel and no call
    // is noted.
    await userEvent.keyboard('7{Escape}')
    await field.click()
    await userEvent.keyboard('wide{Enter}')
    await field.click()
    // Leaving without typing must not commit the same value again.
    await userEvent.keyboard('{Tab}')
    expect(calls).toHaveLength(1)
    await expect.element(field).toHaveValue('100\u00a0px')
  })

  test('steps with the arrow keys: one commit a press', async () => {
    const { calls, field } = mountField()
    await field.click()
    // Steps by 1, by 10 with Shift and by 0.1 with Alt: 10, 11, 21, 20.9.
    await userEvent.keyboard('{ArrowUp}{Shift>}{ArrowUp}{/Shift}{Alt>}{ArrowDown}{/Alt}')
    expect(calls.filter(([name]) => name === 'commit')).toEqual([
      ['commit', 11],
      ['commit', 21],
      ['commit', 20.9],
    ])
  })

  // The owner passes live values back as `value` here, which must neither overwrite the typing nor
  // become the value that Escape returns to.
  test('keeps what is typed or stepped while its value follows the live changes; Escape takes it back', async () => {
    const { calls, field } = mountField({ liveTyping: true, followsLive: true })
    await field.click()
    await userEvent.keyboard('42{Escape}')
    await expect.element(field).toHaveValue('10\u00a0px')
    await field.click()
    await userEvent.keyboard('42{Enter}')
    await field.click()
    // The arrow's step is committed once; leaving by Tab adds no second commit of 43.
    await userEvent.keyboard('{ArrowUp}{Tab}')
    expect(calls.filter(([name]) => name !== 'live')).toEqual([['cancel'], ['commit', 42], ['commit', 43]])
    await expect.element(field).toHaveValue('43\u00a0px')
  })

  // Has the owner pass each commit back late, as `value`, so the field must count from its own
  // last commit and not from what it was given.
  test('goes on from what was committed while the views of a large edit still show the value from before', async () => {
    const commits: number[] = []
    const views: number[] = []
    const show = (value: number) => {
      views.push(value)
      root.render(
        <NumberField
          label="Width"
          value={value}
          onCommit={(next) => {
            commits.push(next)
            // Puts off the render with the new value; until then the field still holds the old
            // one.
            drawLater(() => tellView(() => show(next)))
          }}
        />,
      )
    }
    show(10)
    const field = page.getByRole('spinbutton', { name: 'Width' })
    await field.click()
    const input = field.element() as HTMLInputElement
    // All in one task: the views come after it.
    for (const key of ['ArrowUp', 'ArrowUp', 'ArrowDown', 'ArrowDown']) {
      for (const type of ['keydown', 'keyup']) {
        // `flushSync` has React handle each event fully before the next, though no view arrives in
        // between.
        flushSync(() => input.dispatchEvent(new KeyboardEvent(type, { key, bubbles: true })))
      }
    }
    // Counting from the given value of 10 would yield 11, 11, 9, 9.
    expect(commits).toEqual([11, 12, 11, 10])
    // There is no keyup for this press, so the blur has to commit it.
    flushSync(() => input.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp', bubbles: true })))
    flushSync(() => input.blur())
    // The field must show its own 11 at once, although the late views haven't come yet.
    expect(input.value).toBe('11')
    expect(commits).toEqual([11, 12, 11, 10, 11])
    // The late views do arrive, in the order of the commits, and end at the value the field
    // already shows.
    await expect.poll(() => views).toEqual([10, ...commits])
    await expect.element(field).toHaveValue('11')
  })

  test('shows that values differ and sets them all to what is typed', async () => {
    const { calls, field } = mountField({ start: 'mixed', liveTyping: true })
    await expect.element(field).toHaveAttribute('placeholder', 'Mixed')
    await field.click()
    // With differing values there is no number to step from, so ArrowUp reports nothing. Each
    // typed digit is then a live change.
    await userEvent.keyboard('{ArrowUp}42{Enter}')
    expect(calls).toEqual([
      ['live', 4],
      ['live', 42],
      ['commit', 42],
    ])
  })
})

describe('a colour field', () => {
  test('previews whole colours, commits once and takes a preview back', async () => {
    const record = recordCalls()
    root.render(
      <ColorField label="Fill" color="#102030" onLiveChange={record.live} onCommit={record.commit} />,
    )
    const field = page.getByRole('textbox', { name: 'Fill' })
    await field.click()
    // The `#`, the space and the two `z` are dropped. The preview waits for the sixth digit, hence
    // one live call.
    await userEvent.keyboard('#ff zz8800{Enter}')
    expect(record.calls).toEqual([
      ['live', '#ff8800'],
      ['commit', '#ff8800'],
    ])
    // Empties the same array that the callbacks write to.
    record.calls.length = 0
    await field.click()
    // `color` stays `#102030` here, so Escape sends that as a live change and commits nothing.
    await userEvent.keyboard('abcdef{Escape}')
    await field.click()
    // Passing through the field without typing adds no call.
    await userEvent.keyboard('{Tab}')
    expect(record.calls).toEqual([
      ['live', '#abcdef'],
      ['live', '#102030'],
    ])
  })

  // The area takes the focus on opening, so arrow keys work without a click or Tab.
  test('opens a picker that the keyboard can use', async () => {
    const record = recordCalls()
    root.render(
      <ColorField label="Fill" color="#ff0000" onLiveChange={record.live} onCommit={record.commit} />,
    )
    await page.getByRole('button', { name: 'Fill: pick' }).click()
    const area = page.getByRole('slider', { name: 'Saturation and brightness' })
    await expect.element(area).toHaveFocus()
    await userEvent.keyboard('{Shift>}{ArrowLeft}{/Shift}')
    // Shift and ArrowLeft lower the saturation from 1 to 0.9, which raises green and blue from 0
    // to 25, hex `19`.
    expect(record.calls).toEqual([['commit', '#ff1919']])
    await userEvent.keyboard('{Escape}')
    await expect.element(area).not.toBeInTheDocument()
  })

  test('takes a colour from the picture of the preview; Escape ends only that', async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 2, height: 1 })
    // Marks the canvas as the preview, so the button opens the page's own dropper and not the
    // browser's.
    canvas.dataset.previewScreen = ''
    Object.assign(canvas.style, { position: 'fixed', right: '0', bottom: '0', width: '80px', height: '40px' })
    const context = canvas.getContext('2d')!
    context.fillStyle = '#12ab9f'
    // Paints just the right one of two pixels; the left stays transparent and couldn't be picked.
    context.fillRect(1, 0, 1, 1)
    document.body.append(canvas)
    const record = recordCalls()
    root.render(
      <ColorField
        label="Fill"
        color="#ff000080"
        allowAlpha
        onLiveChange={record.live}
        onCommit={record.commit}
      />,
    )
    await page.getByRole('button', { name: 'Fill: pick' }).click()
    const dropper = page.getByRole('button', { name: 'Pick a color from the screen' })
    await dropper.click()
    // Ends the dropper but must leave the popover open, or the next click would find no button.
    await userEvent.keyboard('{Escape}')
    await dropper.click()
    const { right, bottom } = canvas.getBoundingClientRect()
    // The dropper lies over the page, so the topmost element here is its layer and not the canvas.
    // The events have to go there.
    const cover = document.elementFromPoint(right - 4, bottom - 4)!
    // 4px from the edge of 80 is 0.95 of the width, which rounds to the right pixel.
    const at = { clientX: right - 4, clientY: bottom - 4, bubbles: true }
    cover.dispatchEvent(new PointerEvent('pointermove', at))
    await expect.element(page.getByText('#12ab9f')).toBeVisible()
    cover.dispatchEvent(new MouseEvent('click', at))
    // The colour comes from the picture, and the alpha of `80` from the field.
    expect(record.calls).toEqual([['commit', '#12ab9f80']])
  })
})

describe('menus and lists', () => {
  // By keyboard the focus returns to the trigger; after a choice by mouse it is left on the body.
  test('a menu is opened, walked and chosen from by keyboard, and keeps the focus of it alone', async () => {
    const choose = vi.fn()
    root.render(
      <DropdownMenu>
        <DropdownMenuTrigger>Clip</DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem disabled>Reverse</DropdownMenuItem>
          <DropdownMenuItem>Copy</DropdownMenuItem>
          <DropdownMenuItem onSelect={choose}>Split</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>,
    )
    const trigger = page.getByRole('button', { name: 'Clip' })
    await expect.element(trigger).toBeVisible()
    trigger.element().focus()
    await userEvent.keyboard('{Enter}')
    // The disabled first item is skipped.
    await expect.element(page.getByRole('menuitem', { name: 'Copy' })).toHaveFocus()
    await userEvent.keyboard('{ArrowDown}')
    await expect.element(page.getByRole('menuitem', { name: 'Split' })).toHaveFocus()
    await userEvent.keyboard('{Enter}')
    expect(choose).toHaveBeenCalledOnce()
    await expect.element(trigger).toHaveFocus()

    await trigger.click()
    await page.getByRole('menuitem', { name: 'Copy' }).click()
    await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
    // A mouse user isn't left with a focused trigger.
    expect(document.activeElement).toBe(document.body)
  })

  test('a context menu opens at the pointer and gives the focus back', async () => {
    root.render(<MenuHost />)
    const row = page.getByRole('button', { name: 'Row' })
    await row.click()
    const menu = page.getByRole('menu')
    await expect.element(menu).toBeVisible()
    const { x, y } = menu.element().getBoundingClientRect()
    // Allows a few pixels, as the menu may stand slightly off the point.
    expect([Math.abs(x - 120) < 8, Math.abs(y - 80) < 8]).toEqual([true, true])
    await userEvent.keyboard('{Escape}')
    await expect.element(menu).not.toBeInTheDocument()
    await expect.element(row).toHaveFocus()
  })

  // `value` is fixed, so the trigger keeps showing Inter whatever is chosen; the callback tells
  // the choice.
  test('a select finds items by their letters, and keeps the focus of the keyboard alone', async () => {
    const choose = vi.fn()
    root.render(
      <Select value="inter" onValueChange={choose}>
        <CompactSelectTrigger aria-label="Font" />
        <SelectContent>
          <SelectItem value="inter">Inter</SelectItem>
          <SelectItem value="teko">Teko</SelectItem>
          <SelectItem value="titan">Titan</SelectItem>
        </SelectContent>
      </Select>,
    )
    const trigger = page.getByRole('combobox', { name: 'Font' })
    await expect.element(trigger).toHaveTextContent('Inter')
    trigger.element().focus()
    await userEvent.keyboard('{Enter}')
    await expect.element(page.getByRole('option', { name: 'Inter' })).toHaveFocus()
    // `t` alone would fit Teko as well; the two letters must be taken together to reach Titan.
    await userEvent.keyboard('ti')
    await expect.element(page.getByRole('option', { name: 'Titan' })).toHaveFocus()
    await userEvent.keyboard('{Enter}')
    expect(choose).toHaveBeenCalledExactlyOnceWith('titan')
    await expect.element(trigger).toHaveFocus()

    await trigger.click()
    await page.getByRole('option', { name: 'Teko' }).click()
    await expect.element(page.getByRole('listbox')).not.toBeInTheDocument()
    expect(document.activeElement).toBe(document.body)
  })

  // No list item has been mounted yet, so the shown name must come from `options`.
  test('a choice that was never opened shows its name, and takes a letter', async () => {
    const choose = vi.fn()
    const options = [
      ['inter', 'Inter'],
      ['teko', 'Teko'],
    ] as const
    root.render(<CompactChoice aria-label="Font" value="inter" options={options} onChange={choose} />)
    const trigger = page.getByRole('combobox', { name: 'Font' })
    await expect.element(trigger).toHaveTextContent('Inter')
    trigger.element().focus()
    // A letter on the closed trigger chooses at once, without opening the list.
    await userEvent.keyboard('t')
    expect(choose).toHaveBeenCalledExactlyOnceWith('teko')
  })

  test('a click beside an open list closes it and presses nothing', async () => {
    const remove = vi.fn()
    const options = [['teko', 'Teko']] as const
    // The container from `beforeEach` has no id, and this test needs it to be `root`.
    document.body.firstElementChild!.id = 'root'
    root.render(
      <>
        <CompactChoice aria-label="Font" value="teko" options={options} onChange={() => {}} />
        <button type="button" style={{ position: 'fixed', right: 0, bottom: 0 }} onClick={remove}>
          Delete
        </button>
      </>,
    )
    await page.getByRole('combobox', { name: 'Font' }).click()
    await expect.element(page.getByRole('listbox')).toBeVisible()
    // The trigger of the choice is a button with a role, so this finds the plain Delete button.
    const beside = document.querySelector('button:not([role])')!
    // `force` skips the wait for a button that can be clicked, since the open list may keep it
    // from taking the pointer.
    await userEvent.click(beside, { force: true })
    await expect.element(page.getByRole('listbox')).not.toBeInTheDocument()
    expect(remove).not.toHaveBeenCalled()
    // With the list gone, the same click does press the button.
    await userEvent.click(beside)
    expect(remove).toHaveBeenCalledOnce()
  })

  test('a choice between thousands makes the rows that are seen', async () => {
    const choose = vi.fn()
    const options = Array.from({ length: 5000 }, (_, at) => [`clip-${at}`, `Clip ${at}`] as const)
    root.render(<CompactChoice aria-label="Layer" value="clip-7" options={options} onChange={choose} />)
    // With this many options the choice is a button with a menu of radio items, where a short one
    // is a combobox.
    await page.getByRole('button', { name: 'Layer: Clip 7' }).click()
    // Far fewer rows than the 5000 options may be in the DOM.
    expect(page.getByRole('menuitemradio').elements().length).toBeLessThan(300)
    // Without `exact`, Clip 120 and others would match too.
    await page.getByRole('menuitemradio', { name: 'Clip 12', exact: true }).click()
    expect(choose).toHaveBeenCalledExactlyOnceWith('clip-12')
  })

  // Closing gives the focus back to the trigger, but a field that was focused in the meantime has
  // to win.
  test('a field that takes the focus while a list or popover fades out keeps it', async () => {
    root.render(
      <>
        <input aria-label="Name" />
        <DropdownMenu>
          <DropdownMenuTrigger>Clip</DropdownMenuTrigger>
          <DropdownMenuContent>
            <DropdownMenuItem>Copy</DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
        <Select>
          <CompactSelectTrigger aria-label="Font" />
          <SelectContent>
            <SelectItem value="teko">Teko</SelectItem>
          </SelectContent>
        </Select>
        <Popover>
          <PopoverTrigger>Colour</PopoverTrigger>
          <PopoverContent aria-label="Colour">Red</PopoverContent>
        </Popover>
      </>,
    )
    const field = page.getByRole('textbox', { name: 'Name' })
    await expect.element(field).toBeVisible()
    for (const [trigger, surface] of [
      [page.getByRole('button', { name: 'Clip' }), page.getByRole('menu')],
      [page.getByRole('combobox', { name: 'Font' }), page.getByRole('listbox')],
      [page.getByRole('button', { name: 'Colour' }), page.getByRole('dialog')],
    ] as const) {
      ;(trigger.element() as HTMLElement).focus()
      await userEvent.keyboard('{Enter}')
      await expect.element(surface).toBeVisible()
      // Taken while the surface is open, so the observer watches this very element.
      const content = surface.element()
      // `data-state` changes when the closing starts, and the element stays until the fade ends.
      // The observer must be in place before Escape, or it could miss the change.
      const isClosing = new Promise((resolve) =>
        new MutationObserver(resolve).observe(content, { attributeFilter: ['data-state'] }),
      )
      // Waits for the start of the closing and not for its end, so the field takes the focus
      // during the fade.
      await Promise.all([isClosing, userEvent.keyboard('{Escape}')])
      ;(field.element() as HTMLElement).focus()
      await expect.element(surface).not.toBeInTheDocument()
      // The focus is given back right after.
      await new Promise((resolve) => setTimeout(resolve, 10))
      await expect.element(field).toHaveFocus()
    }
  })
})

// The first field gets the focus on opening. Tab goes on to the Close button that the content
// brings along, and then round to the field again.
test('a dialog keeps the focus inside until it closes', async () => {
  root.render(
    <Dialog>
      <DialogTrigger>Export</DialogTrigger>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle>Export the video</DialogTitle>
        <input aria-label="Name" />
      </DialogContent>
    </Dialog>,
  )
  const trigger = page.getByRole('button', { name: 'Export' })
  await trigger.click()
  const name = page.getByRole('textbox', { name: 'Name' })
  await expect.element(name).toHaveFocus()
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByRole('button', { name: 'Close' })).toHaveFocus()
  await userEvent.keyboard('{Tab}')
  await expect.element(name).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(trigger).toHaveFocus()
})

test('a menu over a dialog takes no clicks while it fades out', async () => {
  root.render(
    <Dialog open>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle>Export the video</DialogTitle>
        <DropdownMenu>
          <DropdownMenuTrigger>Preset</DropdownMenuTrigger>
          <DropdownMenuContent>
            <DropdownMenuItem>Delete</DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      </DialogContent>
    </Dialog>,
  )
  await page.getByRole('button', { name: 'Preset' }).click()
  // Both elements are looked up before closing, to be read later during the fade.
  const menu = page.getByRole('menu').element()
  const item = page.getByRole('menuitem').element()
  // Reads the style at the moment the closing begins; once the menu is gone there would be nothing
  // to check.
  const takesClicks = new Promise((resolve) =>
    new MutationObserver(() => resolve(getComputedStyle(item).pointerEvents)).observe(menu, {
      attributeFilter: ['data-state'],
    }),
  )
  await userEvent.keyboard('{Escape}')
  expect(await takesClicks).toBe('none')
})

/**
 * Opens one dialog by state, from a plain button and from a menu item, so Radix has no trigger to
 * return the focus to.
 */
function DialogWithoutTrigger() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setIsOpen(true)}>
        Export
      </button>
      <DropdownMenu>
        <DropdownMenuTrigger>More</DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem onSelect={() => setIsOpen(true)}>Export again</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <Dialog open={isOpen} onOpenChange={setIsOpen}>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>Export the video</DialogTitle>
          <input aria-label="Name" autoFocus />
        </DialogContent>
      </Dialog>
    </>
  )
}

test('a dialog that no trigger belongs to gives the focus back, from a menu to the button of the menu', async () => {
  root.render(<DialogWithoutTrigger />)
  // `More` needs two presses: one opens its menu, the other chooses the first item.
  for (const [name, keys] of [
    ['Export', '{Enter}'],
    ['More', '{Enter}{Enter}'],
  ] as const) {
    const button = page.getByRole('button', { name })
    await expect.element(button).toBeVisible()
    ;(button.element() as HTMLElement).focus()
    // Sends the keys one by one, so the menu can react to the first before the second arrives.
    for (const key of keys.match(/{\w+}/g)!) await userEvent.keyboard(key)
    await expect.element(page.getByRole('textbox', { name: 'Name' })).toHaveFocus()
    await userEvent.keyboard('{Escape}')
    // For `More` the focused item has vanished with its menu, so the button of the menu has to get
    // the focus.
    await expect.element(button).toHaveFocus()
  }
})

test('plain elements show their tooltip, or their own text where it is cut off', async () => {
  // Renders one element under the provider, points at it and returns the tooltip's locator.
  const show = async (element: ReactNode) => {
    // With its effects: nobody hears a pointer that came before them.
    flushSync(() => root.render(<TooltipProvider>{element}</TooltipProvider>))
    await page.getByTestId('place').hover()
    // `includeHidden` finds the tooltip even where it is kept out of the accessibility tree.
    return page.getByRole('tooltip', { includeHidden: true })
  }
  // 60px without wrapping cuts off the long name but leaves the box itself in place. The differing
  // keys below make React build a new element for the second case.
  const place = {
    'data-testid': 'place',
    style: { width: 60, height: 20, overflow: 'hidden', whiteSpace: 'nowrap' },
  } as const
  await expect
    .element(await show(<div {...place} key="1" data-tooltip="Snapping" />))
    .toHaveTextContent('Snapping')
  // The pointer has to leave first, so that the next hover counts as entering.
  await userEvent.unhover(page.getByTestId('place'))
  // An empty `data-tooltip` asks for the element's own text, shown where it is cut off.
  const cut = (
    <div {...place} key="2" data-tooltip="">
      A name that is far too long
    </div>
  )
  await expect.element(await show(cut)).toHaveTextContent('A name that is far too long')
})

// 300px of content in a strip of 100px leaves 200px to scroll, which the wheel turn below covers
// in one go.
test('a strip of tabs fades where there is more and scrolls with the wheel', async () => {
  const strip = document.body.appendChild(document.createElement('div'))
  strip.className = 'quobrix-tab-scroller'
  strip.style.width = '100px'
  strip.innerHTML = '<div style="width: 300px; height: 10px"></div>'
  const stop = attachFadingStrip(strip)
  // Data attributes are text, hence the quoted `'true'` and `'false'`.
  const edges = () => [strip.dataset.fadeStart, strip.dataset.fadeEnd]
  // Polled, as the marks may be set a little after the attaching or the scrolling.
  await expect.poll(edges).toEqual(['false', 'true'])
  const wheel = new WheelEvent('wheel', { deltaY: 200, cancelable: true })
  strip.dispatchEvent(wheel)
  await expect.poll(edges).toEqual(['true', 'false'])
  // The strip uses the wheel for itself, so the page must not scroll along.
  expect(wheel.defaultPrevented).toBe(true)
  // Detaches the strip again; it was made outside React, so unmounting the root wouldn't do it.
  stop()
})
