/*
 * Wraps the editor so that it turns inert under a cover while the agent edits, with a mark over
 * each clip being worked on. One lock store drives both: its flag mounts the cover, its list of
 * ids picks the clips. Marks are placed from track rows measured when the cover appears.
 */
import { type ReactNode, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import { interfaceLanguage, onLanguageChange, translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { agentEditedIds, agentEditingLock } from '../session/editing-lock'
import { LOCK_CLASS, measureTrackRows, type TrackStrip } from './track-rows'
import './agent-editing-lock.css'

/** The editor's working area, which takes no input while the agent edits. */
export function AgentEditingLock({ children }: { children: ReactNode }) {
  const isLocked = useSyncExternalStore(agentEditingLock.subscribe, () => agentEditingLock.locked)
  return (
    <div className="quobrix-agent-lock">
      <div className="quobrix-agent-lock-area" inert={isLocked} aria-busy={isLocked || undefined}>
        {children}
      </div>
      {isLocked && <EditingCover />}
    </div>
  )
}

function EditingCover() {
  // The answer is not needed; the subscription draws the translated texts again when the language
  // changes.
  useSyncExternalStore(onLanguageChange, interfaceLanguage)
  return (
    <div className={LOCK_CLASS} role="status" title={translate('editor.interactionLock.agentEditingHint')}>
      <span className="quobrix-agent-editing-text">{translate('editor.interactionLock.agentEditing')}</span>
      <AgentPresence />
    </div>
  )
}

/** Marks the clips that the agent works on. */
function AgentPresence() {
  const element = useRef<HTMLDivElement>(null)
  const [rows, setRows] = useState<ReadonlyMap<string, TrackStrip>>(new Map())
  const editedIds = useSyncExternalStore(agentEditingLock.subscribe, agentEditedIds)
  // The first draw has no rows and so no marks. Measuring in a layout effect adds them before the
  // browser paints, and as the cover mounts anew with each lock, the rows are measured anew too.
  useLayoutEffect(() => setRows(measureTrackRows(element.current!)), [])

  const { itemById } = ItemsStore.getState()
  return (
    <div ref={element} className="quobrix-agent-presence" aria-hidden="true">
      {editedIds.map((id) => {
        const item = itemById.get(id)
        const row = item && rows.get(item.trackId)
        // An item that no longer exists, or whose track has no measured row, gets no mark.
        if (!row) return null
        // `share` is a frame's part of the row's width: 200 pixels × 0.01 gives 2 pixels a frame.
        const frameWidth = row.width * row.share
        const left = row.x + item.from * frameWidth
        const style = { left, top: row.y, width: item.durationInFrames * frameWidth, height: row.height }
        return <div key={id} style={style} />
      })}
    </div>
  )
}
