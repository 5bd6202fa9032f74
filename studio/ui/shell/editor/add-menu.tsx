/*
 * Draws the menu that adds layers and compositions at the playhead and opens the voice recorder
 * and the speech dialog. The plain layers come from a table; choosing one adds it, closes the menu
 * and then starts editing its words, in that order. The other rows only call their action and
 * leave the closing to the menu.
 */
import {
  AudioLines,
  Circle,
  Layers,
  Mic,
  PaintBucket,
  Plus,
  Square,
  SquareDashed,
  Star,
  Triangle,
  Type,
} from 'lucide'
import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { TextIn } from '@/base/translate'
import type { TemplateItem } from '@/document/core/new-items'
import { IconButton } from '@/ui/kit/button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '@/ui/kit/dropdown-menu'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { openSpeechDialog } from '@/ui/panels/speech/speech-dialog'
import { openVoiceRecorder } from '@/ui/panels/speech/voice-recorder'
import { MenuRow } from '@/ui/timeline/menu-row'
import { addComposition, addLayer, placeableCompositions, placeComposition } from './add-layer'
import { editSelectedWords } from './edit-words'

/**
 * Icons are made once, outside the components: made during a render, they would be new component
 * types each time and React would mount them afresh.
 */
const AddIcon = createIcon(Plus, 'AddIcon')
const CompositionIcon = createIcon(Layers, 'CompositionIcon')
const RecordIcon = createIcon(Mic, 'RecordIcon')
const SpeechIcon = createIcon(AudioLines, 'SpeechIcon')

interface LayerRow {
  Icon: IconComponent
  /**
   * The label is a key into the editor.addLayer texts, and the translated name takes its place
   * before the layer is made. The type is left out because addLayer sets it.
   */
  template: Omit<TemplateItem, 'type'> & { label: TextIn<'editor.addLayer'> }
}

/**
 * The order here is the order in the menu. Labels also serve as React keys, so no two rows may
 * share one; Rectangle and Solid have the same shapeType and differ by shapePreset.
 */
const LAYERS: readonly (LayerRow | 'separator')[] = [
  { Icon: createIcon(Type, 'TextIcon'), template: { label: 'Text', itemType: 'text' } },
  'separator',
  {
    Icon: createIcon(Square, 'RectangleIcon'),
    template: { label: 'Rectangle', itemType: 'shape', shapeType: 'rectangle' },
  },
  {
    Icon: createIcon(Circle, 'CircleIcon'),
    template: { label: 'Circle', itemType: 'shape', shapeType: 'circle' },
  },
  {
    Icon: createIcon(Triangle, 'TriangleIcon'),
    template: { label: 'Triangle', itemType: 'shape', shapeType: 'triangle' },
  },
  { Icon: createIcon(Star, 'StarIcon'), template: { label: 'Star', itemType: 'shape', shapeType: 'star' } },
  'separator',
  {
    Icon: createIcon(PaintBucket, 'SolidIcon'),
    template: { label: 'Solid', itemType: 'shape', shapeType: 'rectangle', shapePreset: 'solid' },
  },
  {
    Icon: createIcon(SquareDashed, 'AdjustmentIcon'),
    template: { label: 'Adjustment layer', itemType: 'adjustment' },
  },
]

/** Layers that need no media. */
export function AddMenu() {
  const translate = useTranslate()
  // The menu is controlled so that a row can close it at a moment of its own choosing.
  const [isOpen, setOpen] = useState(false)
  // A ref, as it only carries word from the chosen row to the focus handler and needs no render.
  const hasAdded = useRef(false)
  return (
    <DropdownMenu open={isOpen} onOpenChange={setOpen}>
      <DropdownMenuTrigger asChild>
        <IconButton icon={AddIcon} label={translate('editor.addLayer.title')} />
      </DropdownMenuTrigger>
      <DropdownMenuContent
        side="top"
        align="end"
        sideOffset={8}
        // The next key is meant for the new layer, not for this button.
        onCloseAutoFocus={(event) => {
          if (hasAdded.current) event.preventDefault()
          // Reset for the next time: closing with Escape, or after a row that does not set it,
          // gives the focus back to the button.
          hasAdded.current = false
        }}
      >
        {LAYERS.map((row, index) => {
          // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes.
          if (row === 'separator') return <DropdownMenuSeparator key={index} />
          // Used for the row and for the new layer, so the layer is called what the person picked.
          const name = translate(`editor.addLayer.${row.template.label}`)
          return (
            <MenuRow
              key={row.template.label}
              icon={row.Icon}
              label={name}
              onSelect={() => {
                // The later `label` overrides the key from the table.
                addLayer({ ...row.template, label: name })
                // Set before the menu closes, since the closing reads it.
                hasAdded.current = true
                // An open menu keeps the keyboard, and the first letter may follow at once.
                flushSync(() => setOpen(false))
                // Comes last, when addLayer has selected the new layer and the menu is closed. It
                // is called for shapes as well as for text.
                editSelectedWords()
              }}
            />
          )
        })}
        <MenuRow
          icon={CompositionIcon}
          label={translate('editor.addLayer.Composition')}
          onSelect={addComposition}
        />
        <ExistingCompositions />
        <DropdownMenuSeparator />
        <MenuRow icon={RecordIcon} label={translate('recording.record')} onSelect={openVoiceRecorder} />
        <MenuRow
          icon={SpeechIcon}
          label={translate('localSpeech.title')}
          onSelect={() => openSpeechDialog()}
        />
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function ExistingCompositions() {
  const translate = useTranslate()
  // Worked out at render, without a subscription. The open composition and those that contain it
  // are missing, as they would play inside themselves.
  const compositions = placeableCompositions()
  // No submenu at all rather than an empty one.
  if (compositions.length === 0) return null
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>
        <CompositionIcon size={14} />
        {translate('editor.addLayer.existingComposition')}
      </DropdownMenuSubTrigger>
      <DropdownMenuSubContent>
        {compositions.map((composition) => (
          <MenuRow
            key={composition.id}
            label={composition.name}
            onSelect={() => placeComposition(composition)}
          />
        ))}
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  )
}
