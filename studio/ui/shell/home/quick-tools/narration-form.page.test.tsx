/*
 * Renders the narration form in a real browser page against a stubbed voice list, and checks that
 * typing a script is enough to request a voiceover.
 */
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { json, stubHostedService } from '@/creation/generation/service-fixture'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { openAccount } from '@/storage/session'
import '@/ui/kit/theme.css'
import NarrationForm from './narration-form'

test('a script is all that a voiceover needs', async () => {
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  openAccount({ userId: 'test', realm: 'hosted', key: 'b'.repeat(64) })
  const voices = [
    { id: 'anna', name: 'Anna' },
    { id: 'ben', name: 'Ben' },
  ]
  // Only the voice list is stubbed, because `go` is a mock and no voiceover is requested from the
  // service.
  stubHostedService({ 'GET /api/voices': () => json({ voices }) })
  const go = vi.fn(async () => {})
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<NarrationForm tool="voiceover" run={{ running: false, error: null, go }} recent={[]} />)
  // The first voice arrives from an effect, so the test waits for it; until then the form is
  // incomplete and its button disabled.
  await expect.element(page.getByRole('button', { name: /Anna/ })).toBeVisible()
  await page.getByRole('textbox').fill('The harbour wakes.')
  await page.getByRole('button', { name: /credit/ }).click()
  const voice = { id: 'anna', name: 'Anna' }
  expect(go).toHaveBeenCalledWith(expect.objectContaining({ tool: 'voiceover', voice }))
  root.unmount()
  vi.unstubAllGlobals()
})
