/**
 * Words the export of a project to a file and its import from one. The import stages read as
 * checking the file, extracting media and restoring the project. An export with missing media
 * still counts as done, and the `doneWithout` pair reports the gap: name "Viaje" and count 2 give
 * "Se exportó “Viaje” sin 2 archivos que no se encuentran".
 */
const projects = {
  import: {
    open: 'Abrir un proyecto exportado…',
    title: 'Abrir un proyecto exportado',
    hint: 'Sus medios se extraen en la carpeta que elijas.',
    file: 'Archivo del proyecto',
    chooseFile: 'Elegir archivo…',
    folder: 'Destino',
    chooseFolder: 'Elegir carpeta…',
    projectsFolder: 'Guardarlo allí en la carpeta “{{folder}}”',
    start: 'Importar proyecto',
    stages: {
      validating: 'Comprobando el archivo…',
      media: 'Extrayendo los medios…',
      project: 'Restaurando el proyecto…',
    },
  },
  export: {
    action: 'Exportar proyecto…',
    running: 'Exportando “{{name}}”…',
    done: 'Se exportó “{{name}}”',
    doneWithout_one: 'Se exportó “{{name}}” sin {{count}} archivo que no se encuentra',
    doneWithout_other: 'Se exportó “{{name}}” sin {{count}} archivos que no se encuentran',
    failed: 'No se pudo exportar el proyecto',
    fileKind: 'Proyecto de Quobrix',
  },
}

export default { projects }
