/**
 * Japanese text for duplicating a project; a project Demo becomes Demoのコピー.
 */
const projects = {
  duplicate: '複製',
  copyName: '{{name}}のコピー',
  toasts: { duplicateFailed: 'プロジェクトを複製できませんでした' },
}

export default { projects }
