/**
 * Simplified Chinese text for project copies; “Demo” becomes “Demo 副本”.
 */
const projects = {
  duplicate: '创建副本',
  copyName: '{{name}} 副本',
  toasts: { duplicateFailed: '无法创建项目副本' },
}

export default { projects }
