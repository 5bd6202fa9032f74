import { createRoot } from 'react-dom/client'
import { page } from 'vitest/browser'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import '@/ui/kit/theme.css'
import { ClipInspector } from './clip-inspector'

/** The inspector alone in the page, as wide as in the editor. Answers how to take it away. */
export async function openInspector(): Promise<() => void> {
  await startTranslation()
  await loadEditorTexts()
  await page.viewport(400, 1400)
  const host = document.body.appendChild(document.createElement('div'))
  Object.assign(host.style, { width: '284px', height: '1400px' })
  const root = createRoot(host)
  root.render(<ClipInspector />)
  return () => {
    root.unmount()
    document.body.replaceChildren()
  }
}
