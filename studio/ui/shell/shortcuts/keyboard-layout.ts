/*
 * Turns the tokens that name keys into what the person's keyboard prints on them, and lays out the
 * rows of a drawn keyboard. The rows are built once when the module loads, from small helpers that
 * make keys and gaps. The printed characters come from the browser's layout map, which is asked
 * for once per page and kept in a store shared by every component that uses the hook. Until the
 * map arrives, or where the browser has none, each label is null and the caller has to print
 * something else.
 */
import { useEffect } from 'react'
import { isMac } from '@/base/hotkeys'
import { createStore } from '@/base/store'
import { useStore } from '@/base/use-store'

/** One key of the drawn keyboard, or the room between two. */
export interface KeySpec {
  isGap?: boolean
  /** Of an ordinary key. */
  width?: number
  /** For a key that no command can have. */
  label?: string
  /**
   * Left out for a gap and for the caps lock key; without it a key can't be looked up in the
   * layout map.
   */
  token?: string
}

const key = (token: string, width?: number): KeySpec => ({ token, width })
const keys = (tokens: string): KeySpec[] => tokens.split(' ').map((token) => key(token))
/**
 * Gaps also pad a row out: each row adds up to 18.5, as in 1.75 + 11 + 2.25 + 3.5 for the one that
 * starts with caps lock. Change a width and another in its row has to make up for it, or the right
 * edges no longer meet.
 */
const gap = (width: number): KeySpec => ({ isGap: true, width })

/**
 * On a Mac the command key sits beside the space bar, elsewhere alt does, so the two tokens trade
 * places.
 */
const OUTER_MODIFIER = isMac() ? 'alt' : 'mod'
const INNER_MODIFIER = isMac() ? 'mod' : 'alt'

/** The places of the keys; what is printed on them depends on the person's layout. */
export const KEYBOARD_ROWS: readonly (readonly KeySpec[])[] = [
  [
    key('escape'),
    gap(1),
    ...keys('f1 f2 f3 f4'),
    gap(0.5),
    ...keys('f5 f6 f7 f8'),
    gap(0.5),
    ...keys('f9 f10 f11 f12'),
    gap(3.5),
  ],
  [
    ...keys('backquote 1 2 3 4 5 6 7 8 9 0 minus equal'),
    key('delete', 2),
    gap(0.5),
    ...keys('insert home pageup'),
  ],
  [
    key('tab', 1.5),
    ...keys('q w e r t y u i o p bracketleft bracketright'),
    key('backslash', 1.5),
    gap(0.5),
    ...keys('delete end pagedown'),
  ],
  [{ label: '⇪', width: 1.75 }, ...keys('a s d f g h j k l semicolon quote'), key('enter', 2.25), gap(3.5)],
  [
    key('shift', 2.25),
    ...keys('z x c v b n m comma period slash'),
    key('shift', 2.75),
    gap(1.5),
    key('up'),
    gap(1),
  ],
  [
    key(OUTER_MODIFIER, 2),
    key(INNER_MODIFIER, 2),
    key('space', 7),
    key(INNER_MODIFIER, 2),
    key(OUTER_MODIFIER, 2),
    gap(0.5),
    ...keys('left down right'),
  ],
]

const PUNCTUATION_CODES = new Map(
  [
    'Comma',
    'Period',
    'Slash',
    'Backslash',
    'Semicolon',
    'Quote',
    'Backquote',
    'Minus',
    'Equal',
    'BracketLeft',
    'BracketRight',
  ].map((code) => [code.toLowerCase(), code]),
)

type LayoutMap = ReadonlyMap<string, string>

const KeyboardLayoutStore = createStore<{ layout: LayoutMap | null; isAsked: boolean }>(() => ({
  layout: null,
  isAsked: false,
}))

/** What the person's keyboard prints on its keys, where the browser tells. */
export function useKeyboardLayoutLabels(): {
  isNativeLayout: boolean
  labelForToken(token: string): string | null
} {
  // Null both before the answer and when there is none; the store renders the component again once
  // the map is there.
  const layout = useStore(KeyboardLayoutStore, (state) => state.layout)
  useEffect(askForLayout, [])
  return {
    isNativeLayout: layout !== null,
    labelForToken(token) {
      // On a French layout the token q becomes KeyQ, the map gives a, and the label is A. Tokens
      // without a code, such as enter, end in null.
      const typed = layout?.get(codeOfToken(token) ?? '')
      if (!typed) return null
      return typed.length === 1 ? typed.toUpperCase() : typed
    },
  }
}

function askForLayout(): void {
  // Set before the answer comes, so that several components mounted together ask only once. It is
  // never cleared, so a refused request isn't repeated.
  if (KeyboardLayoutStore.getState().isAsked) return
  KeyboardLayoutStore.setState({ isAsked: true })
  const { keyboard } = navigator as { keyboard?: { getLayoutMap?(): Promise<LayoutMap> } }
  // Where the browser lacks the interface, the optional chain skips the then as well. A rejection
  // is swallowed and leaves the layout null.
  keyboard?.getLayoutMap?.().then(
    (layout) => KeyboardLayoutStore.setState({ layout }),
    () => {},
  )
}

/** Only of keys that type a character. */
function codeOfToken(token: string): string | undefined {
  if (/^[a-z]$/.test(token)) return `Key${token.toUpperCase()}`
  if (/^[0-9]$/.test(token)) return `Digit${token}`
  return PUNCTUATION_CODES.get(token)
}
