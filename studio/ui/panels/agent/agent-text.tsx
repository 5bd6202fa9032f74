/*
 * Renders an agent's text as React elements. AgentText splits the whole text into blocks with
 * readAgentWords, Block picks the element for each one, and Inline styles the words inside
 * headings, list items, table cells and paragraphs with readInlineWords. Code blocks bypass
 * Inline, so asterisks and backticks in them stay as written. No parse result is kept between
 * renders: a text that has grown is read again from its start.
 */
import { useRef } from 'react'
import { useTranslate } from '@/ui/kit/use-translate'
import { readAgentWords, readInlineWords, type WordsBlock } from './agent-words'
import { CopyButton } from './copy-button'
import './agent-text.css'

/** What the agent says. */
export function AgentText({ text }: { text: string }) {
  return (
    <div className="quobrix-agent-words">
      {readAgentWords(text).map((block, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a text only grows at its end.
        <Block key={index} block={block} />
      ))}
    </div>
  )
}

function Block({ block }: { block: WordsBlock }) {
  switch (block.kind) {
    case 'code':
      return <CodeBlock text={block.text} />
    case 'heading':
      return (
        <h3>
          <Inline text={block.text} />
        </h3>
      )
    case 'list': {
      const List = block.isOrdered ? 'ol' : 'ul'
      return (
        <List>
          {block.items.map((item, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a text only grows at its end.
            <li key={index}>
              <Inline text={item} />
            </li>
          ))}
        </List>
      )
    }
    case 'table':
      return <Table rows={block.rows} />
    // Only 'paragraph' is left here, which is why block.text type-checks.
    default:
      return (
        <p>
          <Inline text={block.text} />
        </p>
      )
  }
}

function Table({ rows }: { rows: readonly string[][] }) {
  return (
    <table>
      <tbody>
        {rows.map((cells, at) => {
          // Rows [['Name', 'Size'], ['a', '1']] give th cells for Name and Size and td cells for a
          // and 1, all in the same tbody.
          const Cell = at === 0 ? 'th' : 'td'
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a text only grows at its end.
            <tr key={at}>
              {cells.map((cell, column) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: nor do its columns move.
                <Cell key={column}>
                  <Inline text={cell} />
                </Cell>
              ))}
            </tr>
          )
        })}
      </tbody>
    </table>
  )
}

function CodeBlock({ text }: { text: string }) {
  const translate = useTranslate()
  // Lets the copy button read the rendered text at the moment of the press; without a mounted
  // element it reads ''.
  const content = useRef<HTMLPreElement>(null)
  return (
    <div className="quobrix-agent-code">
      <CopyButton
        label={translate('agentPanel.copyCode')}
        readText={() => content.current?.textContent ?? ''}
      />
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it. */}
      <pre ref={content} tabIndex={0}>
        {text}
      </pre>
    </div>
  )
}

function Inline({ text }: { text: string }) {
  return readInlineWords(text).map(({ kind, text: words, address }, index) => {
    // The index keeps two parts of one kind apart, as in "0 strong" and "2 strong". Plain parts
    // are returned as bare strings, which need no key.
    const key = `${index} ${kind}`
    switch (kind) {
      case 'code':
        return <code key={key}>{words}</code>
      case 'strong':
        return <strong key={key}>{words}</strong>
      case 'emphasis':
        return <em key={key}>{words}</em>
      case 'link':
        return (
          <a key={key} href={address} target="_blank" rel="noreferrer">
            {words}
          </a>
        )
      default:
        return words
    }
  })
}
