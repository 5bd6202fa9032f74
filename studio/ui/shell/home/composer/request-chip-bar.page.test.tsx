/*
 * Draws the real chip bar in a browser against a stubbed list of actors, with the presenter menu
 * open from the start. Picking Ben must report an avatar without the script that Ada's chip had.
 */
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { json, stubHostedService } from '@/creation/generation/service-fixture'
import { startTranslation } from '@/locales/runtime'
import { openAccount } from '@/storage/session'
import '@/ui/kit/theme.css'
import { RequestChipBar } from './request-chip-bar'

const PICTURE = 'data:image/gif;base64,R0lGODlhAQABAAAAACw='
const ADA = { id: 'ada', name: 'Ada', image: PICTURE }
const BEN = { id: 'ben', name: 'Ben', image: PICTURE }

test('another presenter gives the script back to the agent', async () => {
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  openAccount({ userId: 'test', realm: 'hosted', key: 'c'.repeat(64) })
  // The service's actors also carry `own`. The expected chip does not, as the bar copies id, name
  // and image alone.
  const actors = [ADA, BEN].map((actor) => ({ ...actor, own: false }))
  stubHostedService({ 'GET /api/actors': () => json({ actors }) })
  const change = vi.fn()
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(
    <RequestChipBar
      chips={{ avatar: { ...ADA, script: 'mine' } }}
      disabled={false}
      opening="avatar"
      onOpeningChange={() => {}}
      onChange={change}
    />,
  )
  await page.getByRole('menuitemradio', { name: 'Ben' }).click()
  // The whole object is compared, so a script left at 'mine' would fail here.
  expect(change).toHaveBeenCalledWith({ avatar: BEN })
  root.unmount()
  vi.unstubAllGlobals()
})
