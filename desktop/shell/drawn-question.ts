/** A question as a page draws it, perhaps with a list of files to choose from. */
export interface DrawnQuestion {
  message: string
  detail?: string
  checkbox?: string
  icon?: string
  link?: string
  buttons: readonly string[]
  /**
   * An index into `buttons`, like `cancelButton`.
   */
  defaultButton: number
  cancelButton: number
  /**
   * The name is also the key of an entry: two entries of the same name would be marked together.
   */
  list?: { entries: readonly { name: string; isFolder: boolean }[]; isMultiple: boolean }
  /** It has a window to itself. */
  fillsWindow?: boolean
}

export interface DrawnAnswer {
  /**
   * The index of the pressed button, or -1 when the person went into a folder.
   */
  button: number
  isChecked: boolean
  /** Names that are marked in the list. */
  chosen: string[]
  /** The folder that the person went into instead of answering. */
  opened?: string
}

// The page gets these functions as text: they may use nothing from outside themselves.

/** Draws the question above everything else. The colours are those of the studio where it is open. */
export function drawQuestion(question: DrawnQuestion): Promise<DrawnAnswer> {
  // The styles sit inside the function because its text is all that reaches the page. Each `var()`
  // has a fallback, so the question can also be drawn where the studio's variables are not
  // defined.
  const STYLE = `
    dialog { box-sizing: border-box; width: 420px; max-width: calc(100vw - 32px); padding: 20px; border: 0;
      border-radius: var(--radius-floating, 10px); outline: 0; pointer-events: auto;
      color: var(--text, CanvasText); background: var(--surface-floating, Canvas);
      box-shadow: var(--shadow-floating, 0 8px 24px #0006); font: 400 12px/18px "Inter Variable", system-ui, sans-serif; }
    dialog.fills { width: 100vw; max-width: none; height: 100vh; max-height: none; border-radius: 0; box-shadow: none; }
    dialog::backdrop { background: var(--overlay, transparent); }
    img { display: block; width: 64px; height: 64px; margin-bottom: 12px; }
    a { display: inline-block; margin-top: 8px; color: var(--accent, LinkText); }
    h1 { margin: 0 0 6px; font-size: 13px; font-weight: 600; }
    p { margin: 0; color: var(--text-secondary, color-mix(in srgb, CanvasText 75%, Canvas)); overflow-wrap: anywhere;
      white-space: pre-line; }
    label { display: flex; gap: 8px; align-items: center; margin-top: 12px; }
    ul { height: 260px; margin: 12px 0 0; padding: 4px; overflow: auto; list-style: none;
      border: 1px solid var(--line, GrayText); border-radius: var(--radius-field, 4px); }
    li { padding: 4px 8px; border-radius: 4px; white-space: nowrap; overflow: hidden; text-overflow: ellipsis; }
    li[aria-selected="true"] { color: #fff; background: var(--accent-fill, #1a72d8); }
    li.folder { font-weight: 500; }
    li.folder::after { content: " ›" / ""; }
    footer { display: flex; flex-direction: row-reverse; flex-wrap: wrap; gap: 8px; margin-top: 20px; }
    button { height: 32px; padding: 0 14px; border: 1px solid var(--line, GrayText); cursor: default;
      border-radius: var(--radius-field, 4px); font: inherit; font-weight: 500; color: inherit;
      background: var(--surface-2, ButtonFace); }
    button.default { color: #fff; border-color: transparent; background: var(--accent-fill, #1a72d8); }
    :focus-visible { outline: 2px solid var(--ring, #1a72d8); outline-offset: 1px; }`

  const make = <Name extends keyof HTMLElementTagNameMap>(name: Name, text = '', className = '') =>
    Object.assign(document.createElement(name), { textContent: text, className })

  return new Promise((answer) => {
    const host = make('div')
    // `closeQuestion` finds the host by this id.
    host.id = 'quobrix-question'
    const dialog = make('dialog', '', question.fillsWindow ? 'fills' : '')
    const title = make('h1', question.message)
    title.id = 'message'
    dialog.setAttribute('aria-labelledby', title.id)
    if (question.icon) dialog.append(Object.assign(make('img'), { src: question.icon, alt: '' }))
    dialog.append(title, make('p', question.detail))
    if (question.link) {
      dialog.append(Object.assign(make('a', question.link), { href: question.link, target: '_blank' }))
    }

    const chosen = new Set<string>()
    // Made even when the question has no checkbox, so that `finish` can read `checked`, which then
    // stays false.
    const box = make('input')
    // Every way out ends here. It may run a second time, for example when `close` follows
    // `cancel`; the first answer stands, since a promise settles once and removing the host again
    // does nothing. The marked names go along even with the cancel button, so the caller has to
    // look at `button` first.
    const finish = (button: number, opened?: string) => {
      host.remove()
      answer({ button, isChecked: box.checked, chosen: [...chosen], ...(opened !== undefined && { opened }) })
    }

    if (question.list) {
      const { entries, isMultiple } = question.list
      const list = make('ul')
      list.role = 'listbox'
      for (const { name, isFolder } of entries) {
        const row = make('li', name, isFolder ? 'folder' : '')
        row.role = 'option'
        // Lets a row take the focus; without it the key handler below would get no keys.
        row.tabIndex = 0
        const toggle = (event: MouseEvent | KeyboardEvent) => {
          const wasChosen = chosen.has(name)
          if (!isMultiple || !(event.ctrlKey || event.metaKey || event.shiftKey)) chosen.clear()
          if (!wasChosen) chosen.add(name)
          // All rows are set anew, because marking one can take the mark from others. A row's text
          // is its entry's name, which is what `chosen` holds, and the style colours a row by this
          // attribute.
          for (const each of list.children) each.ariaSelected = String(chosen.has(each.textContent ?? ''))
        }
        row.onclick = toggle
        // Going into a folder answers with -1 and the folder's name in `opened`. On a file, a
        // double click does nothing beyond its two clicks.
        row.ondblclick = () => isFolder && finish(-1, name)
        row.onkeydown = (event) => {
          if (event.key === ' ') toggle(event)
          if (event.key === 'Enter' && isFolder) finish(-1, name)
        }
        list.append(row)
      }
      dialog.append(list)
    }
    if (question.checkbox) {
      const label = make('label')
      box.type = 'checkbox'
      label.append(box, question.checkbox)
      dialog.append(label)
    }
    // The style lays the footer out in reverse, so the first button stands furthest right.
    const row = make('footer')
    question.buttons.forEach((text, index) => {
      const isDefault = index === question.defaultButton
      const button = make('button', text, isDefault ? 'default' : '')
      // `showModal` gives this button the focus, so Enter presses it until the person moves on.
      button.autofocus = isDefault
      button.onclick = () => finish(index)
      row.append(button)
    })
    dialog.append(row)
    dialog.oncancel = () => finish(question.cancelButton)
    dialog.onclose = () => finish(question.cancelButton)

    // The studio's own shortcuts stay out of it.
    for (const event of ['keydown', 'keyup', 'keypress', 'pointerdown', 'paste', 'copy']) {
      // The events are stopped at the host while they bubble, after the handlers inside the dialog
      // have run. A capturing listener further up would still see them.
      host.addEventListener(event, (given) => given.stopPropagation())
    }
    // The shadow root keeps the page's style rules off the dialog, and these rules off the page;
    // custom properties still come through and bring the studio's colours. It is open so that
    // `closeQuestion` can reach the dialog.
    host.attachShadow({ mode: 'open' }).append(make('style', STYLE), dialog)
    document.documentElement.append(host)
    // Throws on a dialog outside the document, so the host has to be appended first.
    dialog.showModal()
  })
}

/** Takes the question away. */
export function closeQuestion(): void {
  // Once the question is answered the host is gone and nothing happens. Otherwise `close()` fires
  // the dialog's `close` event, which answers with the cancel button.
  const host = document.getElementById('quobrix-question')
  host?.shadowRoot?.querySelector('dialog')?.close()
}
