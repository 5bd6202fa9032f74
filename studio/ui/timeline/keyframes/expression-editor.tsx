import { type KeyboardEvent, useEffect, useMemo, useState } from 'react'
import { entriesOf } from '@/base/entries-of'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { removePropertyExpression, setPropertyExpression } from '@/editing/keys/property-drivers'
import { Button } from '@/ui/kit/button'
import {
  CompactSelectItem,
  CompactSelectTrigger,
  Select,
  SelectContent,
  SelectGroup,
  SelectLabel,
} from '@/ui/kit/select'
import { Switch } from '@/ui/kit/switch'
import { Textarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import { checkPropertyExpression, valueWithoutExpression } from './expression-check'
import './expression-editor.css'
import { keyframePropertyLabel } from './property-labels'
import { useExpressionEngine } from './use-expression-engine'
import { valueText } from './value-text'

/** Sources for any number; the texts stand in the language files under the same names. */
const EXPRESSION_PRESETS = {
  motion: {
    wiggle: 'wiggle(2, 20)',
    drift: 'value + noise(time) * 20',
    swing: 'value + Math.sin(time * 4) * 20',
  },
  time: {
    steady: 'value + time * 10',
    steps: 'posterizeTime(8); value',
    smooth: 'smooth(0.4, 5)',
  },
  loops: {
    cycle: "loopOut('cycle')",
    pingpong: "loopOut('pingpong')",
    onward: "loopOut('offset')",
  },
} as const

/** A script that is half written may loop for long: it runs when typing or the playhead rests. */
const CHECK_AFTER_MS = 250

interface ExpressionEditorProps {
  itemId: string
  property: string
  onDone(): void
}

/** The script of a property, with what it comes to at the playhead. */
export function ExpressionEditor({ itemId, property, onDone }: ExpressionEditorProps) {
  const translate = useTranslate()
  const text = (name: TextIn<'timeline.keyframeEditor.expression'>) =>
    translate(`timeline.keyframeEditor.expression.${name}`)
  const stored = storedExpressionOf(itemId, property)
  const [source, setSource] = useState(stored?.source ?? '')
  const [enabled, setEnabled] = useState(stored?.enabled ?? true)
  const isReady = useExpressionEngine(true)
  const frame = useStore(PlaybackStore, (state) => state.currentFrame)
  const isEmpty = source.trim() === ''
  const [checked, setChecked] = useState({ source, frame })
  useEffect(() => {
    const pause = setTimeout(() => setChecked({ source, frame }), CHECK_AFTER_MS)
    return () => clearTimeout(pause)
  }, [source, frame])
  const result = useMemo(
    () =>
      isReady && checked.source.trim() ? checkPropertyExpression({ itemId, property, ...checked }) : null,
    [isReady, itemId, property, checked],
  )
  const before = resultText(property, valueWithoutExpression(itemId, property, checked.frame) ?? 0)
  const isRefused = !isEmpty && checked.source === source && Boolean(result?.error)

  const save = () => {
    if (isEmpty) removePropertyExpression(itemId, property)
    else if (isReady && checkPropertyExpression({ itemId, property, source, frame }).error) {
      setChecked({ source, frame })
      return
    } else setPropertyExpression(itemId, { type: 'expression', targetProperty: property, source, enabled })
    onDone()
  }
  const saveByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
    event.preventDefault()
    save()
  }
  return (
    <div className="quobrix-expression-editor">
      <header>
        <strong data-tooltip="">{keyframePropertyLabel(property)}</strong>
        <Switch checked={enabled} aria-label={text('enabled')} onCheckedChange={setEnabled} />
      </header>
      <Textarea
        autoFocus
        value={source}
        spellCheck={false}
        aria-label={text('source')}
        aria-invalid={result?.error ? true : undefined}
        placeholder="wiggle(2, 20)"
        onChange={(event) => setSource(event.currentTarget.value)}
        onKeyDown={saveByKey}
      />
      <output data-error={result?.error ? true : undefined}>
        {result?.error ?? (result && `${before} → ${resultText(property, result.value)}`)}
      </output>
      <footer>
        <ExpressionPresetsList onChoose={setSource} />
        {stored && (
          <Button
            variant="ghost"
            size="xs"
            onClick={() => {
              removePropertyExpression(itemId, property)
              onDone()
            }}
          >
            {text('remove')}
          </Button>
        )}
        <Button size="xs" disabled={isRefused} onClick={save}>
          {text('apply')}
        </Button>
      </footer>
    </div>
  )
}

/** Hands over a source and shows its first entry again. */
function ExpressionPresetsList({ onChoose }: { onChoose(source: string): void }) {
  const translate = useTranslate()
  const text = (name: TextIn<'timeline.keyframeEditor.expression'>) =>
    translate(`timeline.keyframeEditor.expression.${name}`)
  return (
    <Select value="" onValueChange={onChoose}>
      <CompactSelectTrigger aria-label={text('presets')} placeholder={text('choosePreset')} />
      <SelectContent>
        {entriesOf(EXPRESSION_PRESETS).map(([group, presets]) => (
          <SelectGroup key={group}>
            <SelectLabel>{translate(`timeline.keyframeEditor.expression.groups.${group}`)}</SelectLabel>
            {entriesOf(presets).map(([name, source]) => (
              <CompactSelectItem key={name} value={source} title={source}>
                {translate(`timeline.keyframeEditor.expression.preset.${name}`)}
              </CompactSelectItem>
            ))}
          </SelectGroup>
        ))}
      </SelectContent>
    </Select>
  )
}

function storedExpressionOf(itemId: string, property: string) {
  const expressions = KeyframesStore.getState().getKeyframesForItem(itemId)?.expressions
  return expressions?.find((expression) => expression.targetProperty === property)
}

function resultText(property: string, value: number | { x: number; y: number }): string {
  return typeof value === 'number' ? valueText(property, value) : `${value.x}, ${value.y}`
}
