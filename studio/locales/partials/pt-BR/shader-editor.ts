/**
 * Texts for writing and managing shaders: the editor with its controls and inputs, the import
 * form, and the undo history entries. The hints quote code the user has to type, such as
 * params.<name> and input_<name>(uv), so these parts stay untranslated and their angle brackets
 * are not markup. Leaving with a shader that does not draw yet means losing the changes, which the
 * leave dialog explains before offering to discard them.
 */
export const shaderEditor = {
  title: 'Shader {{name}}',
  shaderName: 'Nome do shader',
  code: 'Código',
  save: 'Salvar',
  duplicate: 'Duplicar',
  reorder: 'Mover {{name}}',
  remove: 'Remover {{name}}',
  controls: {
    title: 'Controles',
    hint: 'Aparecem no inspetor. O código os lê como params.<name>.',
    empty: 'Ainda não há controles.',
    add: 'Adicionar controle',
    type: 'Tipo',
    min: 'Mín.',
    max: 'Máx.',
    default: 'Padrão',
    types: {
      number: 'Número',
      int: 'Número inteiro',
      angle: 'Ângulo',
      color: 'Cor',
      point: 'Ponto',
      checkbox: 'Caixa de seleção',
      select: 'Escolha',
    },
  },
  inputs: {
    title: 'Entradas',
    hint: 'Outras camadas. O código as lê com input_<name>(uv).',
    empty: 'Não lê nenhuma outra camada.',
    add: 'Adicionar entrada',
    required: 'Precisa de uma camada',
    consume: 'Ocultar a própria camada',
    wrap: {
      label: 'Além das bordas',
      clamp: 'Esticar borda',
      repeat: 'Repetir',
      mirror: 'Espelhar',
    },
    filter: {
      label: 'Escala',
      linear: 'Suave',
      nearest: 'Pixels nítidos',
    },
  },
  uses: {
    title: 'Usado por',
    empty: 'Nenhuma camada usa este shader ainda.',
    fork: 'Fazer uma cópia para esta camada',
  },
  kinds: {
    effect: 'Efeito',
    generator: 'Camada',
    transition: 'Transição',
  },
  own: 'Neste projeto',
  delete: 'Excluir {{name}}, também onde é usado',
  starter: {
    effectName: 'Meu shader',
  },
  leave: {
    title: 'Sair sem salvar?',
    text: 'O shader ainda não desenha, por isso suas alterações não podem ser salvas.',
    stay: 'Continuar editando',
    discard: 'Descartar alterações',
  },
}

/**
 * Here source is the pasted shader code, while url, author and license record where it came from.
 */
export const shaderImport = {
  title: 'Importar shader',
  dialect: 'Tipo de código',
  useAs: 'Usar como',
  source: 'Código',
  paste: 'Cole o código aqui',
  name: 'Nome',
  license: 'Licença',
  author: 'Autor',
  url: 'Link',
  use: 'Importar',
  replace: 'Substituir shader',
}

/**
 * History keys are upper-case action names and must match exactly. Creating an effect and creating
 * a transition are separate actions that share the wording "Novo shader".
 */
export const history = {
  ADD_LIBRARY_SHADER_LAYER: 'Adicionar camada de shader',
  APPLY_LIBRARY_SHADER: 'Aplicar shader',
  CREATE_SHADER_EFFECT: 'Novo shader',
  CREATE_SHADER_TRANSITION: 'Novo shader',
  SET_LIBRARY_TRANSITION: 'Alterar shader da transição',
}

/**
 * The import and history sections join the editor texts here as separate roots.
 */
export default { history, shaderEditor, shaderImport }
