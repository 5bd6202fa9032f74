/*
 * Lays a plain textarea over a coloured copy of the same text, beside a list of line numbers. The
 * textarea takes the input and reports it through onChange; the copy and the numbers are derived
 * from `value` and hidden from assistive technology. A parent can move the caret to a fault
 * through the `reveal` handle.
 */
import { type KeyboardEvent, type Ref, useImperativeHandle, useMemo, useRef } from 'react'
import type { ShaderIssue } from '@/gpu/records'
import { tokenizeShader } from '@/gpu/shaders/shader-guard'
import { shaderFaultText } from '@/locales/catalogue-names'
import './shader-code-field.css'

export interface ShaderCodeHandle {
  reveal(line: number, column: number): void
}

interface ShaderCodeFieldProps {
  label: string
  value: string
  placeholder?: string
  issues: readonly ShaderIssue[]
  readOnly?: boolean
  ref?: Ref<ShaderCodeHandle>
  onChange(code: string): void
}

const KEYWORDS =
  /^(?:fn|let|var|const|struct|alias|return|if|else|for|while|loop|continuing|continue|break|switch|case|default|discard|true|false)$/
const INDENT = '  '

/** Code with the numbers of its lines; a line with a fault is marked and tells it. */
export function ShaderCodeField(props: ShaderCodeFieldProps) {
  const { label, value, placeholder, issues, readOnly, onChange } = props
  const field = useRef<HTMLTextAreaElement>(null)
  const lines = value.split('\n').length
  // A Map keeps the last entry set for a key, so reversing lets the first issue of a line win.
  // Issues without a line land on 0, which no row asks for, as rows count from 1.
  const faults = new Map(issues.toReversed().map((issue) => [issue.line ?? 0, issue]))
  const parts = useMemo(() => colorCode(value), [value])

  // With no dependency list the handle is rebuilt on each render, so `reveal` measures the current
  // text.
  useImperativeHandle(props.ref, () => ({
    reveal(line, column) {
      const start =
        value
          .split('\n')
          .slice(0, line - 1)
          .join('\n').length + (line > 1 ? 1 : 0)
      const place = Math.min(value.length, start + column - 1)
      field.current?.focus()
      field.current?.setSelectionRange(place, place)
      // Climbs from the textarea to the outer box, whose first child must stay the numbered list.
      field.current?.parentElement?.parentElement?.children[0]?.children[line - 1]?.scrollIntoView({
        block: 'nearest',
      })
    },
  }))

  const indent = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    // Shift+Tab, and Tab in a read-only field, keep moving the focus.
    if (event.key !== 'Tab' || event.shiftKey || readOnly) return
    event.preventDefault()
    // The only way in that the field's own undo knows.
    document.execCommand('insertText', false, INDENT)
  }
  return (
    <div className="quobrix-shader-code" data-read-only={readOnly || undefined}>
      <ol aria-hidden="true">
        {Array.from({ length: lines }, (_, index) => {
          const fault = faults.get(index + 1)
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a line is its number
            <li key={index} data-severity={fault?.severity} data-tooltip={fault && shaderFaultText(fault)}>
              {index + 1}
            </li>
          )
        })}
      </ol>
      <div>
        <pre aria-hidden="true">
          {parts.map(({ kind, text, offset }) =>
            kind ? (
              <span key={offset} data-kind={kind}>
                {text}
              </span>
            ) : (
              text
            ),
          )}
          {'\n'}
        </pre>
        <textarea
          ref={field}
          aria-label={label}
          value={value}
          placeholder={placeholder}
          readOnly={readOnly}
          spellCheck={false}
          autoCapitalize="off"
          autoComplete="off"
          wrap="off"
          onKeyDown={indent}
          onChange={(event) => onChange(event.currentTarget.value)}
        />
      </div>
    </div>
  )
}

interface CodePart {
  kind: 'comment' | 'keyword' | 'number' | 'call' | null
  text: string
  offset: number
}

/** What lies between two tokens is blank or a comment. */
function colorCode(code: string): CodePart[] {
  const parts: CodePart[] = []
  // Where the coloured text ends so far. Each `add` moves it on, so the parts joined together give
  // back the whole code.
  let end = 0
  const add = (kind: CodePart['kind'], to: number) => {
    const text = code.slice(end, to)
    // A neighbour of the same kind is extended instead of starting a new part.
    const last = parts.at(-1)
    if (last && last.kind === kind) last.text += text
    else if (text) parts.push({ kind, text, offset: end })
    end = to
  }
  const addGap = (to: number) => add(code.slice(end, to).trim() ? 'comment' : null, to)
  const { tokens, error } = tokenizeShader(code)
  tokens.forEach(({ kind, text, offset }, index) => {
    addGap(offset)
    // In `mix(a, b)` the bracket after `mix` makes it a call; `if (` stays a keyword, because that
    // test comes first.
    const isCall = tokens[index + 1]?.text === '('
    const word = KEYWORDS.test(text) ? 'keyword' : isCall ? 'call' : null
    add(kind === 'number' ? 'number' : kind === 'ident' ? word : null, offset + text.length)
  })
  // After a tokenizer error the rest may be anything, so it stays uncoloured instead of passing
  // for a comment.
  if (error) add(null, code.length)
  else addGap(code.length)
  return parts
}
