/*
 * Tracks an item while it is being added and for a short time afterwards, and shows this as a line
 * of text. A browser wraps its adding in run, marks its tiles by the two ids and passes the status
 * to the bar. Ids and status are kept apart, because a run without a label marks its tile but
 * leaves the bar empty.
 */
import { LoaderCircle } from 'lucide'
import { useCallback, useEffect, useRef, useState } from 'react'
import { createIcon } from '@/ui/kit/icon'
import { CheckIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import './adding-status.css'

const BusyIcon = createIcon(LoaderCircle, 'BusyIcon')

const SHOWN_MS = 1_800

export interface AddingStatus {
  addingId: string | null
  justAddedId: string | null
  status: { kind: 'idle' } | { kind: 'adding' | 'added'; label: string }
  /** Passes result and failure on. The label is null for what may go elsewhere than to the timeline: its tile alone tells. */
  run<Result>(id: string, label: string | null, add: () => Promise<Result>): Promise<Result>
}

/** What a browser is putting onto the timeline, and what has just arrived there. */
export function useAddingStatus(): AddingStatus {
  const [addingId, setAddingId] = useState<string | null>(null)
  const [justAddedId, setJustAddedId] = useState<string | null>(null)
  const [status, setStatus] = useState<AddingStatus['status']>({ kind: 'idle' })
  // The pending return to idle, in a ref so that run and the cleanup on unmount reach the same
  // timer.
  const reset = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(reset.current), [])
  // Uses nothing but setters and the ref, so it can stay the same function across renders.
  const run = useCallback(async <Result,>(id: string, label: string | null, add: () => Promise<Result>) => {
    const tell = (kind: 'adding' | 'added') => setStatus(label === null ? { kind: 'idle' } : { kind, label })
    // Without this, a run begun 1,000 ms after the last one arrived would lose its status 800 ms
    // later to the old timer.
    clearTimeout(reset.current)
    setAddingId(id)
    setJustAddedId(null)
    tell('adding')
    try {
      const result = await add()
      setJustAddedId(id)
      tell('added')
      reset.current = setTimeout(() => {
        setJustAddedId(null)
        setStatus({ kind: 'idle' })
      }, SHOWN_MS)
      return result
    } catch (error) {
      setStatus({ kind: 'idle' })
      // The caller has to handle the error; the tile stops being busy either way.
      throw error
    } finally {
      setAddingId(null)
    }
  }, [])
  return { addingId, justAddedId, status, run }
}

export function AddingStatusBar({ status }: Pick<AddingStatus, 'status'>) {
  const translate = useTranslate()
  if (status.kind === 'idle') return null
  const { kind, label } = status
  return (
    <div className="quobrix-adding-status" role="status">
      {kind === 'adding' ? <BusyIcon size={14} className="quobrix-spinning" /> : <CheckIcon size={14} />}
      <span>{translate(`stockBrowser.${kind}`, { label })}</span>
    </div>
  )
}
