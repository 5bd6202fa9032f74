import { newId } from './ids'
import { createLogger } from './logger'

interface NoticeOptions {
  description?: string
  action?: { label: string; onClick(): void }
  /** Stays until the person answers or closes it. */
  isLasting?: boolean
  /** Stays until what it tells is over. */
  until?: Promise<void>
}

export interface Notice extends NoticeOptions {
  /** A later notice of the same id takes the place of the earlier one. */
  id: string
  kind: 'success' | 'info' | 'warning' | 'error' | 'loading'
  title: string
}

type Announce = (title: string, options?: NoticeOptions) => void

const logger = createLogger('Notice')
let presentNotice: (notice: Notice) => void = logNotice

/** The page shows notices as toasts; where nobody installs a way to show them, they are logged. */
export function installNoticePresenter(present: (notice: Notice) => void): void {
  presentNotice = present
}

export const notices: Record<'success' | 'info' | 'warning' | 'error', Announce> & {
  /** One notice that follows the work. */
  promise<T>(
    work: Promise<T>,
    texts: { loading: string; success(result: T): string; error(error: unknown): string },
  ): Promise<T>
} = {
  success: announce('success'),
  info: announce('info'),
  warning: announce('warning'),
  error: announce('error'),
  promise(work, texts) {
    const id = newId()
    presentNotice({ id, kind: 'loading', title: texts.loading })
    work.then(
      (result) => presentNotice({ id, kind: 'success', title: texts.success(result) }),
      (error: unknown) => presentNotice({ id, kind: 'error', title: texts.error(error) }),
    )
    return work
  },
}

function announce(kind: Notice['kind']): Announce {
  return (title, options) => presentNotice({ ...options, id: newId(), kind, title })
}

function logNotice({ kind, title, description }: Notice): void {
  const text = description ? `${title}: ${description}` : title
  if (kind === 'error' || kind === 'warning') logger.warn(text)
  else logger.info(text)
}
