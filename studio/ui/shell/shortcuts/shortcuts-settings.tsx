/*
 * Shows all commands with their keys and lets the person find, rebind, reset, import and clear
 * them. The overrides in the settings store are the source: every edit goes there, and the map of
 * bindings is read again when they change. The component itself holds the search, the section, the
 * chosen command, whether it waits for a key, and a clash that awaits an answer. A key press
 * travels from the capture hook to bind, which either writes the binding or asks first. A click on
 * the drawn keyboard goes the other way, from key to command.
 */
import './shortcuts-settings.css'
import { useDeferredValue, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { bindingFromEvent, bindingTokens, type HotkeyCommand } from '@/base/hotkeys'
import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { Button } from '@/ui/kit/button'
import { Input } from '@/ui/kit/input'
import { useTranslate } from '@/ui/kit/use-translate'
import { otherCommandOn, rebindCommand, replaceHotkeyOverrides } from './binding-edits'
import { DrawnKeyboard } from './drawn-keyboard'
import { ImportPresetButton, PresetImportBar, usePresetImport } from './preset-import'
import { ShortcutRow, type TakenKey } from './shortcut-row'
import { readHotkeyMap, SHORTCUT_SECTIONS, type ShortcutSection, searchShortcuts } from './shortcut-sections'

/** Every command with its keys, and the ways to find and change them. */
export function ShortcutsSettings() {
  const translate = useTranslate()
  const overrides = useStore(StudioSettingsStore, (state) => state.hotkeyOverrides)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the bindings are read from the overrides.
  const hotkeys = useMemo(readHotkeyMap, [overrides])
  const [query, setQuery] = useState('')
  // Null stands for all sections. It is kept during a search and applies again once the search is
  // cleared.
  const [section, setSection] = useState<ShortcutSection | null>(null)
  const [chosen, setChosen] = useState<HotkeyCommand | null>(null)
  const [isListening, setIsListening] = useState(false)
  const [taken, setTaken] = useState<TakenKey | null>(null)
  const list = useRef<HTMLDivElement>(null)
  // The list may lag behind the typing, so the field stays quick while the results are worked out.
  const shownQuery = useDeferredValue(query)

  // Moves these three states together, so that a wait or a question never stays behind for a
  // command that is no longer chosen.
  const choose = (command: HotkeyCommand | null, listen = false) => {
    setChosen(command)
    setIsListening(listen)
    setTaken(null)
  }
  const bind = (command: HotkeyCommand, binding: string) => {
    // Has to come before setTaken, since it clears the question; the later update wins within one
    // event.
    choose(command)
    // If RAZOR_TOOL is to get s while SPLIT_AT_CURSOR has it, only the question is set and both
    // bindings stay. A free key is written at once.
    const holder = otherCommandOn(binding, command, hotkeys)
    if (holder) setTaken({ binding, holder })
    else rebindCommand(command, binding)
  }
  const presetImport = usePresetImport(() => choose(null))
  useKeyCapture(isListening, (binding) => {
    // On Escape or a press elsewhere the wait ends but the command stays chosen.
    if (binding && chosen) bind(chosen, binding)
    else setIsListening(false)
  })

  // Finds the command for a key on the drawn keyboard, given the modifiers that are switched on
  // there. Only the selected section is looked through, or all of them if none is.
  const selectCommandForKey = (token: string, modifiers: readonly string[]) => {
    const commands = (section?.items ?? SHORTCUT_SECTIONS.flatMap(({ items }) => items)).flatMap(
      ({ keys }) => keys,
    )
    // Goes from the closest match to the loosest: with mod and k it tries mod+k, then a bare k,
    // then the first binding that contains k at all. The comparison is between strings, so the
    // modifiers have to come in the order that bindings are written in. If nothing matches, the
    // choice is cleared.
    const command =
      commands.find((id) => hotkeys[id] === [...modifiers, token].join('+')) ??
      commands.find((id) => hotkeys[id] === token) ??
      commands.find((id) => bindingTokens(hotkeys[id]).includes(token)) ??
      null
    setQuery('')
    choose(command)
    if (command)
      list.current?.querySelector(`[data-command=${command}]`)?.scrollIntoView({ block: 'nearest' })
  }

  // Null means no search, while an empty list means a search without results, which shows a
  // message.
  const found = shownQuery.trim()
    ? searchShortcuts({ query: shownQuery, sections: SHORTCUT_SECTIONS, hotkeys, translate })
    : null
  // The search gets the same section objects, so results can be sorted back by identity. Sections
  // without a hit are dropped, and a search covers all sections whichever one is selected.
  const shown = found
    ? SHORTCUT_SECTIONS.map((one) => ({
        ...one,
        items: found.filter((result) => result.section === one).map(({ item }) => item),
      })).filter(({ items }) => items.length > 0)
    : section
      ? [section]
      : SHORTCUT_SECTIONS
  return (
    <div className="quobrix-shortcuts">
      <header>
        <Input
          type="search"
          value={query}
          placeholder={translate('projects.settings.hotkeys.search')}
          aria-label={translate('projects.settings.hotkeys.search')}
          onChange={(event) => setQuery(event.currentTarget.value)}
        />
        <ImportPresetButton onFile={(file) => void presetImport.read(file)} />
        <Button
          variant="ghost"
          size="sm"
          disabled={Object.keys(overrides).length === 0}
          onClick={() => {
            // Ends a wait or an open question first, as both refer to bindings that are about to
            // go.
            choose(null)
            replaceHotkeyOverrides({})
          }}
        >
          {translate('projects.settings.hotkeys.resetAll')}
        </Button>
      </header>
      <PresetImportBar {...presetImport} />
      <DrawnKeyboard hotkeys={hotkeys} chosen={chosen} onPickKey={selectCommandForKey} />
      <div className="quobrix-shortcuts-body">
        <nav aria-label={translate('projects.settings.hotkeys.groups')}>
          {[null, ...SHORTCUT_SECTIONS].map((one) => (
            <Button
              key={one?.titleKey ?? 'all'}
              variant="ghost"
              size="sm"
              aria-pressed={!found && section === one}
              onClick={() => {
                // A search takes precedence over the section, so it has to be cleared for the
                // pressed button to have an effect.
                setQuery('')
                setSection(one)
              }}
            >
              {translate(one?.titleKey ?? 'projects.settings.hotkeys.all')}
            </Button>
          ))}
        </nav>
        <div ref={list} className="quobrix-shortcuts-list">
          {shown.map(({ titleKey, items }) => (
            <section key={titleKey} aria-label={translate(titleKey)}>
              <h2>{translate(titleKey)}</h2>
              <ul>
                {items
                  .flatMap(({ keys }) => keys)
                  .map((command) => (
                    <ShortcutRow
                      key={command}
                      command={command}
                      hotkeys={hotkeys}
                      isCustom={Object.hasOwn(overrides, command)}
                      isChosen={command === chosen}
                      isListening={command === chosen && isListening}
                      taken={command === chosen ? taken : null}
                      onChoose={choose}
                      onBind={bind}
                    />
                  ))}
              </ul>
            </section>
          ))}
          {found?.length === 0 && <p>{translate('projects.settings.hotkeys.noMatches')}</p>}
        </div>
      </div>
    </div>
  )
}

/** Hands over the next key press instead of letting it act; Escape and a press elsewhere end the wait. */
function useKeyCapture(isListening: boolean, onCapture: (binding: string | null) => void): void {
  // Lets the listeners call the latest callback, with the command chosen by then, without being
  // attached anew on each render.
  const capture = useEffectEvent(onCapture)
  useEffect(() => {
    // Outside a wait no listener is attached, and keys work as usual.
    if (!isListening) return
    const take = (event: KeyboardEvent) => {
      // Keeps the browser from acting on the combination as well, for instance by opening its
      // search on Ctrl+F.
      event.preventDefault()
      event.stopImmediatePropagation()
      if (event.key === 'Escape') capture(null)
      const binding = bindingFromEvent(event)
      // A press that gives no binding leaves the wait going. Repeats are skipped, so a key still
      // held down from before isn't taken. Escape is excluded because it has already ended the
      // wait above.
      if (binding && event.key !== 'Escape' && !event.repeat) capture(binding)
    }
    // Before every other listener of the page, among them the one that closes the dialog.
    window.addEventListener('keydown', take, { capture: true })
    // The press itself isn't stopped, so a button under the pointer still does its work.
    const leave = () => capture(null)
    window.addEventListener('pointerdown', leave, { capture: true })
    // Runs when the wait ends or the component goes away. The capture flag has to match the one
    // used for adding, or the listeners would stay and go on swallowing keys.
    return () => {
      window.removeEventListener('keydown', take, { capture: true })
      window.removeEventListener('pointerdown', leave, { capture: true })
    }
  }, [isListening])
}
