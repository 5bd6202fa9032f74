import { useState } from 'react'
import type { KeyframeAssistant } from '@/animation/drivers/keyframe-assistant'
import type { Point } from '@/base/geometry'
import { notices } from '@/base/notices'
import type { TextIn } from '@/base/translate'
import { keyframeAssist } from '@/editing/keys/assistants'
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
import { assistantRefusalMessage, assistantSpans } from './assistant-spans'
import { KeyframeEditorStore } from './editor-store'
import { axisProxyOf } from './key-rows'
import { type KeySheet, refsOf } from './key-sheet'
import { canToggleRoving, easyEase, toggleRoving } from './key-timing'
import { copySelectedKeyframes } from './keyframe-clipboard'
import { removeSelectedKeys } from './selected-keys'
import { canSeparatePosition, isPositionSeparated, toggleSeparatePosition } from './separate-dimensions'
import { VelocityDialog } from './velocity-dialog'

interface KeyMenuProps {
  sheet: KeySheet
  request: { at: Point; keyframeId: string } | null
  onClose(): void
}

/** What a key offers, for all selected ones, with the dialogs that it opens. */
export function KeyMenu({ sheet, request, onClose }: KeyMenuProps) {
  const translate = useTranslate()
  const [dialog, setDialog] = useState<'velocity' | 'smooth' | 'wiggle' | null>(null)
  const closeDialog = () => setDialog(null)

  const runAssistant = (assistant: KeyframeAssistant) => {
    const refs = refsOf(sheet, KeyframeEditorStore.getState().selectedIds)
    const result = keyframeAssist(sheet.item.id, assistantSpans(sheet, refs), assistant)
    if (result.ok) KeyframeEditorStore.getState().selectKeys([])
    else notices.info(assistantRefusalMessage(assistant.type, result.reason))
  }
  const chooseAssistant = (type: KeyframeAssistant['type']) => {
    if (type === 'smooth' || type === 'wiggle') setDialog(type)
    else runAssistant({ type })
  }
  const savePreset = () => {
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
            <MenuRow
              label={translate('timeline.keyframeEditor.copy')}
              hotkey="COPY"
              onSelect={() => copySelectedKeyframes()}
            />
            <MenuRow label={translate('presets.saved.saveKeys')} onSelect={savePreset} />
            <MenuRow
              label={translate('timeline.keyframeEditor.remove')}
              hotkey="DELETE"
              variant="destructive"
              onSelect={removeSelectedKeys}
            />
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
  const { sheet, keyframeId, onOpenVelocityDialog, onKeyframeAssistant } = props
  const translate = useTranslate()
  const text = (name: TextIn<'timeline.keyframeEditor'>) => translate(`timeline.keyframeEditor.${name}`)
  const isPosition = axisProxyOf(sheet.metaById.get(keyframeId)?.property ?? '')?.property === 'position'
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
        isChecked={sheet.metaById.get(keyframeId)?.keyframe.roving ?? false}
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
        {Object.entries(ASSISTANTS).map(([name, type]) => (
          <DropdownMenuItem key={type} onSelect={() => onKeyframeAssistant(type)}>
            {translate(`timeline.keyframeEditor.assistant.${name}`)}
          </DropdownMenuItem>
        ))}
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  )
}
