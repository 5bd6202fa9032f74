/*
 * Takes the voice selector through cloning in a real browser, with the service stubbed: drop a
 * file, give consent, name the voice, then send it three times. The first send is refused, the
 * second is cancelled while it waits, and the third succeeds. This shows that neither a failure
 * nor a cancel loses the sample or the details.
 */
import { useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { json, stubHostedService } from '@/creation/generation/service-fixture'
import type { Voice } from '@/creation/generation/voices'
import { makeTestSound } from '@/media/media-fixture'
import { openAccount } from '@/storage/session'
import '@/ui/kit/theme.css'
import { VoiceSelector } from './voice-selector'

let root: Root

const button = (name: string | RegExp) => page.getByRole('button', { name })

beforeAll(() => openAccount({ userId: 'test', realm: 'hosted', key: 'b'.repeat(64) }))
// Unmounting goes first, so that the components' cleanups run while their page and the stubs still
// stand.
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
  vi.unstubAllGlobals()
})

/**
 * `VoiceSelector` is told from outside whether it is open, so something has to hold that state.
 */
function Picker({ onPick }: { onPick(voice: Voice): void }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <VoiceSelector open={isOpen} onOpenChange={setOpen} selectedId={undefined} onPick={onPick}>
      <button type="button">Voice</button>
    </VoiceSelector>
  )
}

test('a voice is cloned from a dropped recording, and is then the chosen one', async () => {
  const sent: FormData[] = []
  const givenUp = vi.fn()
  const voices = [{ id: 'ava', name: 'Ava' }]
  stubHostedService({
    'GET /api/voices': () => json({ voices }),
    'POST /api/voices': ({ body, init: { signal } }) => {
      sent.push(body as FormData)
      // The form is already in the list, so the length is the number of this request: 1 is
      // refused, 2 hangs, 3 gets a voice.
      if (sent.length === 1) return json({ error: 'Too short.' }, 400)
      if (sent.length > 2) return json({ id: 'mine', name: 'Mine' })
      signal!.addEventListener('abort', givenUp)
      // Settles just through the abort, as a real fetch would, which keeps the creating view open
      // until Cancel is pressed.
      return new Promise((_, reject) => signal!.addEventListener('abort', () => reject(signal!.reason)))
    },
  })
  const picked = vi.fn()
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<Picker onPick={picked} />)
  await button('Voice').click()
  await button('Clone a voice').click()

  const files = new DataTransfer()
  files.items.add(await makeTestSound({ seconds: 4, format: 'wav' }))
  // It must bubble, because React listens at its root and not on the button.
  const drop = new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer: files })
  await expect.element(button('Upload or drag a voice sample')).toBeVisible()
  button('Upload or drag a voice sample').element().dispatchEvent(drop)
  const start = page.getByRole('slider', { name: 'Start of the sample' })
  await expect.element(start).toHaveAttribute('aria-valuenow', '0')
  // The sample is there by now, so what still holds the button back is the consent.
  await expect.element(button('Continue')).toBeDisabled()
  await page.getByRole('checkbox').click()
  start.element().focus()
  await userEvent.keyboard('{End}')
  await userEvent.keyboard('{Home}')
  await button('Continue').click()

  await page.getByRole('textbox', { name: 'Name' }).fill('Mine')
  // Found by the dot in the priced label, so that the test doesn't depend on the price.
  await button(/ · /).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Too short.')
  await button(/ · /).click()
  await button('Cancel').click()
  await expect.poll(() => givenUp).toHaveBeenCalledOnce()
  // The name isn't typed again: it has to have outlived both the refusal and the cancel.
  await button(/ · /).click()
  // `cloned` isn't in the service's answer; it is added on the way to the caller.
  await expect.poll(() => picked.mock.calls).toEqual([[{ id: 'mine', name: 'Mine', cloned: true }]])
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  const form = sent.at(-1)
  // Language and gender were never touched, so these are the dialog's defaults.
  expect([form!.get('name'), form!.get('language'), form!.get('gender')]).toEqual(['Mine', 'en', 'Female'])
  expect((form!.get('sample') as File).type).toBe('audio/wav')
})
