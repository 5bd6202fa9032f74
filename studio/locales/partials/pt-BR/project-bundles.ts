/**
 * Texts for exporting a project with its media and opening such an export again. The import stages
 * name three steps: checking the archive, extracting the media and restoring the project. An
 * export that finishes without some files still counts as done, and the plural forms say how many
 * were not found: 2 gives "sem 2 arquivos que não foram encontrados".
 */
const projects = {
  import: {
    open: 'Abrir um projeto exportado…',
    title: 'Abrir um projeto exportado',
    hint: 'As mídias são extraídas para a pasta que você escolher.',
    file: 'Arquivo do projeto',
    chooseFile: 'Escolher arquivo…',
    folder: 'Destino',
    chooseFolder: 'Escolher pasta…',
    projectsFolder: 'Colocar na pasta “{{folder}}” dentro dela',
    start: 'Importar projeto',
    stages: {
      validating: 'Verificando o arquivo…',
      media: 'Extraindo as mídias…',
      project: 'Restaurando o projeto…',
    },
  },
  export: {
    action: 'Exportar projeto…',
    running: 'Exportando “{{name}}”…',
    done: '“{{name}}” foi exportado',
    doneWithout_one: '“{{name}}” foi exportado sem {{count}} arquivo que não foi encontrado',
    doneWithout_other: '“{{name}}” foi exportado sem {{count}} arquivos que não foram encontrados',
    failed: 'Não foi possível exportar o projeto',
    fileKind: 'Projeto do Quobrix',
  },
}

export default { projects }
