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
  /** Passes a failure on. */
  run(id: string, label: string, add: () => Promise<void>): Promise<void>
}

/** What a browser is putting onto the timeline, and what has just arrived there. */
export function useAddingStatus(): AddingStatus {
  const [addingId, setAddingId] = useState<string | null>(null)
  const [justAddedId, setJustAddedId] = useState<string | null>(null)
  const [status, setStatus] = useState<AddingStatus['status']>({ kind: 'idle' })
  const reset = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(reset.current), [])
  const run = useCallback(async (id: string, label: string, add: () => Promise<void>) => {
    clearTimeout(reset.current)
    setAddingId(id)
    setJustAddedId(null)
    setStatus({ kind: 'adding', label })
    try {
      await add()
      setJustAddedId(id)
      setStatus({ kind: 'added', label })
      reset.current = setTimeout(() => {
        setJustAddedId(null)
        setStatus({ kind: 'idle' })
      }, SHOWN_MS)
    } catch (error) {
      setStatus({ kind: 'idle' })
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
