/**
 * Texts for packing a project into one file and opening such a file elsewhere. An import goes
 * through the three `stages` in their order here: the file is checked, then the media unpacked,
 * then the project restored. An export that can't find some media still finishes and says how many
 * are left out, so 1 reads "without 1 file" and 3 "without 3 files".
 */
const projects = {
  import: {
    open: 'Open an exported project…',
    title: 'Open an exported project',
    hint: 'Its media files are unpacked into the folder that you choose.',
    file: 'Project file',
    chooseFile: 'Choose file…',
    folder: 'Destination',
    chooseFolder: 'Choose folder…',
    projectsFolder: 'Put it into the folder “{{folder}}” there',
    start: 'Import project',
    stages: {
      validating: 'Checking the file…',
      media: 'Unpacking the media…',
      project: 'Restoring the project…',
    },
  },
  export: {
    action: 'Export project…',
    running: '“{{name}}” is being exported…',
    done: '“{{name}}” was exported',
    doneWithout_one: '“{{name}}” was exported without {{count}} file that can’t be found',
    doneWithout_other: '“{{name}}” was exported without {{count}} files that can’t be found',
    failed: 'The project could not be exported',
    fileKind: 'Quobrix project',
  },
}

/**
 * `projects.import` gets its failure messages from the project texts, under other keys.
 */
export default { projects }
