/*
 * Translates between the responses API and the plain form that the model service works with.
 * `read` reduces a request to its model, the names of its tools and who said what. `events` goes
 * the other way: it builds output items from an answer and unrolls them into the series of events
 * that a streaming client expects. Responses, items and calls draw their numbers from one counter,
 * which lasts as long as the module.
 */
import type { ModelAnswer, ModelProtocol, ModelRequest } from './model-service'

type Content = string | { text?: string }[]

interface Item {
  type: string
  role?: string
  content?: Content
  output?: Content
}

/** Tools that take bare text. */
const TEXT_TOOLS = ['apply_patch', 'exec']

/**
 * Shared by all kinds of ids: a first answer with one text and one call gives `resp_1`, `msg_2`
 * and `fc_3`.
 */
let lastId = 0

/** The responses API, which Codex speaks. */
export const RESPONSES: ModelProtocol = {
  path: '/responses',
  read({ model, input, tools = [] }: { model: string; input: Item[]; tools?: { name?: string }[] }) {
    return {
      model,
      tools: tools.flatMap(({ name }) => name ?? []),
      messages: input.flatMap((item): ModelRequest['messages'][number][] => {
        // This test comes first because outputs are no messages: `function_call_output` and
        // `custom_tool_call_output` both end this way.
        if (item.type.endsWith('_output')) return [{ from: 'tool', text: textOf(item.output) }]
        // Drops earlier calls and reasoning, which are other types, and the developer's
        // instructions.
        if (item.type !== 'message' || item.role === 'developer') return []
        // Any role but `assistant` counts as the person, also a missing one.
        return [{ from: item.role === 'assistant' ? 'model' : 'person', text: textOf(item.content) }]
      }),
    }
  },
  events({ thought, text, calls = [] }) {
    const id = `resp_${++lastId}`
    const items = [
      ...(thought ? [reasoning(thought)] : []),
      ...(text ? [message(text)] : []),
      ...calls.map(call),
    ]
    const usage = {
      input_tokens: 100,
      output_tokens: 10,
      total_tokens: 110,
      input_tokens_details: { cached_tokens: 40 },
      output_tokens_details: { reasoning_tokens: 2 },
    }
    // Each item is announced with empty content, filled by its deltas and then told whole.
    // `deltas` is taken out first, so it never appears in an item that is sent. Reasoning and
    // calls have none and go straight from added to done.
    const told = [
      { type: 'response.created', response: { id } },
      ...items.flatMap(({ deltas, ...item }, output_index) => [
        { type: 'response.output_item.added', output_index, item: { ...item, content: [] } },
        ...(deltas ?? []).map((delta) => ({
          type: 'response.output_text.delta',
          item_id: item.id,
          output_index,
          content_index: 0,
          delta,
        })),
        { type: 'response.output_item.done', output_index, item },
      ]),
      { type: 'response.completed', response: { id, usage } },
    ]
    return told.map((data) => ({ event: data.type, data }))
  },
}

interface OutputItem {
  id: string
  type: string
  deltas?: string[]
}

function reasoning(thought: string): OutputItem {
  const summary = [{ type: 'summary_text', text: thought }]
  return Object.assign({ id: `rs_${++lastId}`, type: 'reasoning' }, { summary, encrypted_content: 'none' })
}

function message(text: string): OutputItem {
  const content = [{ type: 'output_text', text }]
  // Each piece keeps the space after its word: "Cut the clip" becomes "Cut ", "the " and "clip".
  const deltas = text.match(/\S+\s*/g) ?? []
  return Object.assign({ id: `msg_${++lastId}`, type: 'message', deltas }, { role: 'assistant', content })
}

function call({ name, input }: NonNullable<ModelAnswer['calls']>[number]): OutputItem {
  const id = `fc_${++lastId}`
  // Reads the number just taken, so `fc_3` belongs to `call_3`.
  const call = { call_id: `call_${lastId}`, name }
  // A text tool gets the bare values, so `{ input: 'ls' }` is sent as `ls`; several values are
  // joined by commas. Other tools get their input as JSON.
  return TEXT_TOOLS.includes(name)
    ? Object.assign({ id, type: 'custom_tool_call' }, call, { input: Object.values(input).join() })
    : Object.assign({ id, type: 'function_call' }, call, { arguments: JSON.stringify(input) })
}

/**
 * Missing content gives an empty text, and a part without text an empty line.
 */
function textOf(content: Content = ''): string {
  return typeof content === 'string' ? content : content.map(({ text }) => text ?? '').join('\n')
}
