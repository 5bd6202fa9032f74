/*
 * Draws one tab of the sequence strip and reports what happens to it, keeping no state of its own.
 * The outer element takes the pointer events, while the inner one carries the tab role, the focus
 * and the keys. During a rename a text field replaces the inner element, so typing does not reach
 * the tab's key handler. The parent passes the new label and state back as props.
 */
import { Layers, ListVideo, X } from 'lucide'
import type { KeyboardEvent, MouseEvent, PointerEvent } from 'react'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { RenameField } from '../rename-field'

const MainIcon = createIcon(ListVideo, 'MainSequenceIcon')
const SequenceIcon = createIcon(Layers, 'SequenceIcon')
const CloseIcon = createIcon(X, 'CloseIcon')

interface SequenceTabProps {
  /** Null is the main timeline, whose tab stays. */
  sequenceId: string | null
  label: string
  isActive: boolean
  isRenaming: boolean
  /**
   * Comes on pointer down, so before the click that leads to `onSelect`; the parent relies on this
   * order to tell a drag from a click.
   */
  onPress(event: PointerEvent<HTMLElement>, sequenceId: string | null): void
  onSelect(sequenceId: string | null): void
  onKeyDown(event: KeyboardEvent<HTMLElement>, sequenceId: string | null): void
  onOpenMenu(event: MouseEvent<HTMLElement>, sequenceId: string | null): void
  /**
   * Can get null, since a double click on the main tab is reported too; the parent has to treat
   * that as no rename.
   */
  onStartRenaming(sequenceId: string | null): void
  onRename(sequenceId: string, name: string): void
  onEndRenaming(): void
  onClose(sequenceId: string): void
}

export function SequenceTab(props: SequenceTabProps) {
  const { sequenceId, label, isActive, isRenaming } = props
  const translate = useTranslate()
  const Icon = sequenceId === null ? MainIcon : SequenceIcon
  // Also narrows the type: where this is true, TypeScript knows `sequenceId` is a string, as
  // `onRename` and `onClose` require.
  const isClosable = sequenceId !== null
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the tab in it has the keys
    <div
      className="quobrix-sequence-tab"
      data-active={isActive}
      data-main={sequenceId === null}
      data-sequence-id={sequenceId ?? 'main'}
      data-tooltip={isRenaming ? undefined : label}
      data-tooltip-side="top"
      onClick={() => !isRenaming && props.onSelect(sequenceId)}
      onPointerDown={(event) => props.onPress(event, sequenceId)}
      onContextMenu={(event) => props.onOpenMenu(event, sequenceId)}
      onDoubleClick={() => props.onStartRenaming(sequenceId)}
    >
      {isRenaming && isClosable ? (
        <RenameField
          className="quobrix-sequence-tab-rename"
          name={label}
          label={translate('timeline.sequences.name')}
          onRename={(name) => props.onRename(sequenceId, name)}
          onEnd={props.onEndRenaming}
          keepsFocusFrom={(element) => element.closest('.quobrix-sequence-tab[data-active="true"]') !== null}
        />
      ) : (
        <div
          id={sequenceTabId(sequenceId)}
          className="quobrix-sequence-tab-name"
          role="tab"
          aria-selected={isActive}
          tabIndex={isActive ? 0 : -1}
          onKeyDown={(event) => props.onKeyDown(event, sequenceId)}
        >
          <Icon size={13} />
          <span className="quobrix-sequence-tab-label" dir="auto">
            {label}
          </span>
        </div>
      )}
      {isClosable && !isRenaming && (
        <button
          type="button"
          className="quobrix-sequence-tab-close"
          aria-label={translate('timeline.sequences.close', { name: label })}
          tabIndex={-1}
          onPointerDown={(event) => event.stopPropagation()}
          onClick={(event) => {
            // Without this the click would bubble to the tab's own handler and select the sequence
            // that is being closed. The button stops pointer down for a like reason: a press on it
            // must not start a drag.
            event.stopPropagation()
            props.onClose(sequenceId)
          }}
        >
          <CloseIcon size={12} />
        </button>
      )}
    </div>
  )
}

/**
 * Used for the element's id and for the list that the strip gives to TabOwner, so both must come
 * from here to match. Null gives `sequence-tab-main`.
 */
export function sequenceTabId(sequenceId: string | null): string {
  return `sequence-tab-${sequenceId ?? 'main'}`
}
