/**
 * Korean texts for duplicating a project; copyName puts the copy suffix after {{name}}.
 */
const projects = {
  duplicate: '복제',
  copyName: '{{name}} 사본',
  toasts: { duplicateFailed: '프로젝트를 복제하지 못했습니다' },
}

export default { projects }
