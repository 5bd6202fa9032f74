import { clamp } from '@/base/clamp'
import { createLogger } from '@/base/logger'
import type { Notice } from '@/base/notices'

const SHORTEST_MS = 4_000
const LONGEST_MS = 15_000
const MS_PER_CHARACTER = 70

const log = createLogger('Notice')

/** The page's root mounts the toaster on this event. */
export const ENSURE_TOASTER = 'quobrix-studio:ensure-toaster'

/** Shows a notice as a toast; the toasts load with the first one. */
export async function presentNoticeAsToast({ id, kind, title, ...notice }: Notice): Promise<void> {
  const { description, action, until } = notice
  const { isLasting = until !== undefined || (kind === 'error' && action !== undefined) } = notice
  dispatchEvent(new Event(ENSURE_TOASTER))
  try {
    const { toast } = await import('sonner')
    toast[kind](title, {
      id,
      description,
      action: action && { label: action.label, onClick: () => action.onClick() },
      // What went wrong and can be mended waits for the person.
      duration: isLasting ? Number.POSITIVE_INFINITY : readingMs(title + (description ?? '')),
    })
    until?.then(() => toast.dismiss(id))
  } catch (error) {
    log.warn(`Could not show the notice "${title}"`, error)
  }
}

function readingMs(text: string): number {
  return clamp(text.length * MS_PER_CHARACTER, SHORTEST_MS, LONGEST_MS)
}
