/*
 * Shows the menu of a pressed key and the dialogs it opens. KeyMenu holds which dialog is open,
 * and EasyEaseMenu and KeyframeAssistantMenu report choices back to it. An assistant either runs
 * at once or first asks for settings in a dialog; both ways end in runAssistant, which turns the
 * selection into one span of frames per row and shows a notice if it is refused. Selected keys are
 * read from KeyframeEditorStore when an action runs, not when the menu opens.
 */
import { useState } from 'react'
import type { KeyframeAssistant } from '@/animation/drivers/keyframe-assistant'
import { entriesOf } from '@/base/entries-of'
import type { Point } from '@/base/geometry'
import { notices } from '@/base/notices'
import { type TextIn, translate } from '@/base/translate'
import type { TemporalHandle } from '@/document/records'
import { keyframeAssistInTurn } from '@/editing/keys/assistants'
import type { KeyframeRef } from '@/editing/records'
import {
  ContextMenu,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { requestPresetSave } from '@/ui/panels/presets/save-animation-preset-dialog'
import { MenuRow } from '../menu-row'
import { AssistantDialog } from './assistant-dialog'
import { KeyframeEditorStore } from './editor-store'
import { KeyDialog, KeyDialogNumber } from './key-dialog'
import { axisProxyOf } from './key-rows'
import { findKeyMeta, type KeySheet, refsOf } from './key-sheet'
import { canToggleRoving, easyEase, setSelectedVelocity, toggleRoving } from './key-timing'
import { copySelectedKeyframes } from './keyframe-clipboard'
import { removeSelectedKeys } from './selected-keys'
import { canSeparatePosition, isPositionSeparated, toggleSeparatePosition } from './separate-dimensions'

interface KeyMenuProps {
  sheet: KeySheet
  /**
   * Where the menu stands and for which key; null keeps it closed.
   */
  request: { at: Point; keyframeId: string } | null
  onClose(): void
}

const SIDES = ['in', 'out'] as const

/**
 * Shown for a side of the key that has no ease of its own.
 */
const UNSET: TemporalHandle = { influence: 33.3, speed: 0 }

/**
 * Several reasons may share one text. A reason that is not listed gets the fallback of
 * assistantRefusalMessage.
 */
const REFUSAL_KEYS: ReadonlyMap<string, TextIn<'timeline.keyframeEditor.assistant'>> = new Map([
  ['too-few-keys', 'needTwoKeys'],
  ['no-lane', 'needTwoKeys'],
  ['not-numeric', 'numbersOnly'],
  ['scale-only', 'scaleOnly'],
  ['scale-crosses-zero', 'scaleCrossesZero'],
  ['splits-roving', 'splitsRoving'],
])

/** What a key offers, for all selected ones, with the dialogs that it opens. */
export function KeyMenu({ sheet, request, onClose }: KeyMenuProps) {
  const translate = useTranslate()
  // Kept here and not inside the menu, so that a dialog stays open after the menu that called it
  // has closed.
  const [dialog, setDialog] = useState<'velocity' | 'smooth' | 'wiggle' | null>(null)
  const closeDialog = () => setDialog(null)

  const runAssistant = async (assistant: KeyframeAssistant) => {
    // Read at the moment of running, since the selection may differ from the one at the time this
    // was rendered.
    const refs = refsOf(sheet, KeyframeEditorStore.getState().selectedIds)
    const result = await keyframeAssistInTurn(sheet.item.id, assistantSpans(sheet, refs), assistant)
    // Success clears the selection; a refusal leaves it, so the user can correct it and try again.
    if (result.ok) KeyframeEditorStore.getState().selectKeys([])
    else notices.info(assistantRefusalMessage(assistant.type, result.reason))
  }
  const chooseAssistant = (type: KeyframeAssistant['type']) => {
    // These two need settings, and their dialog calls runAssistant with them later. The others
    // need nothing beyond their type.
    if (type === 'smooth' || type === 'wiggle') setDialog(type)
    else void runAssistant({ type })
  }
  const savePreset = () => {
    // The names pass through refsOf, so what is saved are the keys this sheet knows, not the raw
    // selection.
    const refs = refsOf(sheet, KeyframeEditorStore.getState().selectedIds)
    requestPresetSave({ itemId: sheet.item.id, keys: refs.map(({ keyframeId }) => keyframeId) })
  }
  return (
    <>
      <ContextMenu at={request?.at ?? null} onClose={onClose}>
        {request && (
          <>
            <EasyEaseMenu
              sheet={sheet}
              keyframeId={request.keyframeId}
              onOpenVelocityDialog={() => setDialog('velocity')}
              onKeyframeAssistant={chooseAssistant}
            />
            <DropdownMenuSeparator />
            <MenuRow hotkey="COPY" onSelect={() => copySelectedKeyframes()} />
            <MenuRow label={translate('presets.saved.saveKeys')} onSelect={savePreset} />
            <MenuRow hotkey="DELETE" variant="destructive" onSelect={removeSelectedKeys} />
          </>
        )}
      </ContextMenu>
      {dialog === 'velocity' && <VelocityDialog sheet={sheet} onClose={closeDialog} />}
      {(dialog === 'smooth' || dialog === 'wiggle') && (
        <AssistantDialog type={dialog} onRun={runAssistant} onClose={closeDialog} />
      )}
    </>
  )
}

interface EasyEaseMenuProps {
  sheet: KeySheet
  keyframeId: string
  onOpenVelocityDialog(): void
  onKeyframeAssistant(type: KeyframeAssistant['type']): void
}

function EasyEaseMenu(props: EasyEaseMenuProps) {
  // The easing rows are told just a side and no key, whereas roving is checked and switched for
  // the pressed key and separation for the whole sheet.
  const { sheet, keyframeId, onOpenVelocityDialog, onKeyframeAssistant } = props
  const translate = useTranslate()
  const text = (name: TextIn<'timeline.keyframeEditor'>) => translate(`timeline.keyframeEditor.${name}`)
  // The key may be gone from the sheet while the menu is open. Then meta is undefined, roving
  // shows unchecked and the row for separating the axes is not offered.
  const meta = findKeyMeta(sheet, keyframeId)
  // Either axis row of the position counts, because the proxy names the vector behind it.
  const isPosition = axisProxyOf(meta?.property ?? '')?.property === 'position'
  return (
    <>
      <MenuRow label={text('easyEase')} hotkey="EASY_EASE" onSelect={() => easyEase('both')} />
      <MenuRow label={text('easyEaseIn')} hotkey="EASY_EASE_IN" onSelect={() => easyEase('in')} />
      <MenuRow label={text('easyEaseOut')} hotkey="EASY_EASE_OUT" onSelect={() => easyEase('out')} />
      <MenuRow label={text('keyframeVelocity')} onSelect={onOpenVelocityDialog} />
      <DropdownMenuSeparator />
      <KeyframeAssistantMenu onKeyframeAssistant={onKeyframeAssistant} />
      <DropdownMenuSeparator />
      <MenuRow
        label={text('roveAcrossTime')}
        isChecked={meta?.keyframe.roving ?? false}
        disabled={!canToggleRoving(sheet, keyframeId)}
        onSelect={() => toggleRoving(sheet, keyframeId)}
      />
      {isPosition && (
        <MenuRow
          label={text('separateDimensions')}
          isChecked={isPositionSeparated(sheet.keyframes)}
          disabled={!canSeparatePosition(sheet)}
          onSelect={() => toggleSeparatePosition(sheet)}
        />
      )}
    </>
  )
}

/**
 * The names on the left pick the label and the values on the right are the assistant types; the
 * order here is the order in the menu.
 */
const ASSISTANTS = {
  timeReverse: 'time-reverse',
  smoother: 'smooth',
  wiggler: 'wiggle',
  exponentialScale: 'exponential-scale',
} as const

function KeyframeAssistantMenu({ onKeyframeAssistant }: Pick<EasyEaseMenuProps, 'onKeyframeAssistant'>) {
  const translate = useTranslate()
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>{translate('timeline.keyframeEditor.assistant.menu')}</DropdownMenuSubTrigger>
      <DropdownMenuSubContent>
        {entriesOf(ASSISTANTS).map(([name, type]) => (
          <DropdownMenuItem key={type} onSelect={() => onKeyframeAssistant(type)}>
            {translate(`timeline.keyframeEditor.assistant.${name}`)}
          </DropdownMenuItem>
        ))}
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  )
}

/** From the first to the last selected key of each row. */
function assistantSpans(
  { metaById }: KeySheet,
  refs: readonly KeyframeRef[],
): { property: string; from: number; to: number }[] {
  // One entry per row, widened key by key: frames 10, 40 and 25 give first 10 to 10, then 10 to
  // 40, and the 25 changes nothing. A row with a single selected key gives a span that starts and
  // ends on the same frame.
  const spans = new Map<string, { property: string; from: number; to: number }>()
  for (const { property, keyframeId } of refs) {
    const frame = metaById.get(keyframeId)?.keyframe.frame
    // A name the sheet has no key for adds nothing; if none is known, the list of spans is empty.
    if (frame === undefined) continue
    const known = spans.get(property)
    spans.set(property, {
      property,
      from: Math.min(frame, known?.from ?? frame),
      to: Math.max(frame, known?.to ?? frame),
    })
  }
  return [...spans.values()]
}

function assistantRefusalMessage(type: KeyframeAssistant['type'], reason: string): string {
  // For example, "no-lane" gives the text about needing two keys for any assistant, while an
  // unlisted reason speaks of too short a span for the wiggle and of nothing to smooth for the
  // rest.
  const fallback = type === 'wiggle' ? 'spanTooShort' : 'nothingToSmooth'
  return translate(`timeline.keyframeEditor.assistant.${REFUSAL_KEYS.get(reason) ?? fallback}`)
}

/** How fast the value arrives at the selected keys and leaves them, and how long that holds. */
function VelocityDialog({ sheet, onClose }: { sheet: KeySheet; onClose(): void }) {
  const translate = useTranslate()
  // Read once when the dialog appears, and it is mounted anew for each opening. The first selected
  // key supplies the numbers to start from, but applying them sets the whole selection, also where
  // other keys had different ones.
  const [velocity, setVelocity] = useState(() => {
    const [first = ''] = KeyframeEditorStore.getState().selectedIds
    const ease = sheet.metaById.get(first)?.keyframe.temporalEase
    // Each side falls back on its own, so a key with just an outgoing ease shows that one next to
    // the default for the incoming side.
    return { in: ease?.in ?? UNSET, out: ease?.out ?? UNSET }
  })
  // Changes stay in this state until they are applied; closing the dialog drops them.
  return (
    <KeyDialog
      title={translate('timeline.keyframeEditor.keyframeVelocity')}
      onApply={() => setSelectedVelocity(velocity)}
      onClose={onClose}
    >
      {SIDES.map((side) => (
        <fieldset key={side}>
          <legend>{translate(`timeline.keyframeEditor.velocity.${side}`)}</legend>
          <KeyDialogNumber
            label={translate('timeline.keyframeEditor.velocity.speed')}
            value={velocity[side].speed}
            min={0}
            unit={translate('timeline.keyframeEditor.velocity.perSecond')}
            onChange={(speed) => setVelocity({ ...velocity, [side]: { ...velocity[side], speed } })}
          />
          <KeyDialogNumber
            label={translate('timeline.keyframeEditor.velocity.influence')}
            value={velocity[side].influence}
            min={0.1}
            max={100}
            step={0.1}
            unit="%"
            onChange={(influence) => setVelocity({ ...velocity, [side]: { ...velocity[side], influence } })}
          />
        </fieldset>
      ))}
    </KeyDialog>
  )
}
