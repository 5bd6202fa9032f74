/*
 * Checks when an agent's messages reach the person, using a small window and shell that write what
 * they are asked to do into `seen`. The order of the entries is part of what is tested.
 */
import { expect, test } from 'vitest'
import { handleAgentAttention } from './agent-attention'

function openStudio() {
  const seen: string[] = []
  const onFocus = new Set<() => void>()
  const window = {
    isFocused: false,
    show: () => void seen.push('show'),
    onFocus(listener: () => void) {
      onFocus.add(listener)
      return () => void onFocus.delete(listener)
    },
  }
  const marks = handleAgentAttention(() => window, {
    setBadge: (text) => void seen.push(`badge ${text}`),
    notify({ title, onClick }) {
      seen.push(title)
      // Clicks each notice at once, which is why `show` follows the title.
      onClick()
    },
  })
  const focus = () => onFocus.forEach((listener) => void listener())
  return { seen, window, marks, focus }
}

const message = (state: string) => ({ state, title: state, body: '' })

test('in the background a waiting agent leaves a badge until the person comes back', () => {
  const { seen, marks, focus } = openStudio()
  marks.receive(message('needs-you'))
  expect(seen).toEqual(['badge 1', 'needs-you', 'show'])
  focus()
  focus()
  marks.receive(message('clear'))
  // The first focus removes the listener and the badge, so the second one and `clear` add nothing.
  expect(seen.slice(3)).toEqual(['badge '])
  marks.receive(message('needs-you'))
  marks.receive(message('clear'))
  expect(seen.slice(4)).toEqual(['badge 1', 'needs-you', 'show', 'badge '])
})

test('a finished request is told without a badge', () => {
  const { seen, marks } = openStudio()
  marks.receive(message('finished'))
  expect(seen).toEqual(['finished', 'show'])
})

test('nobody is told what they see, nor anything malformed', () => {
  const { seen, window, marks } = openStudio()
  // In turn no object, an unknown state, and a key too many for the strict schema.
  for (const odd of [null, message('later'), { ...message('finished'), more: 1 }]) marks.receive(odd)
  window.isFocused = true
  marks.receive(message('needs-you'))
  expect(seen).toEqual([])
})
