import { isMac } from '@/base/hotkeys'

/** One key of the drawn keyboard, or the room between two. */
export interface KeySpec {
  isGap?: boolean
  /** Of an ordinary key. */
  width?: number
  /** Where its token doesn't tell what is printed on it. */
  label?: string
  token?: string
}

const key = (token: string, width?: number): KeySpec => ({ token, width })
const keys = (tokens: string): KeySpec[] => tokens.split(' ').map((token) => key(token))
const gap = (width: number): KeySpec => ({ isGap: true, width })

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
    { ...key('delete', 2), label: '⌫' },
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
