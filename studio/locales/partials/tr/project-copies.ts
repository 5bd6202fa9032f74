/**
 * Turkish texts for duplicating a project; a project called Film gets a copy named "Film kopyası".
 */
const projects = {
  duplicate: 'Çoğalt',
  copyName: '{{name}} kopyası',
  toasts: { duplicateFailed: 'Proje çoğaltılamadı' },
}

export default { projects }
