/*
 * Sets the lint rules for the TypeScript code and guards the borders between the top-level
 * folders. `closed` turns folder names into an import ban, and the exported list applies a
 * different ban to each folder. Other blocks restrict the wording of texts for users, the use of
 * `localStorage` and the import of `sharp`. The list is read from top to bottom: when several
 * blocks match a file and set the same rule, the last one decides, so the exceptions for tests
 * have to stay at the end.
 */
import tseslint from 'typescript-eslint'
import hooks from 'eslint-plugin-react-hooks'

/** Reports imports from these top-level folders. */
const closed = (...rooms) => ({
  'no-restricted-imports': [
    'error',
    {
      patterns: [
        {
          regex: `^(\\.\\./)+(${rooms.join('|')})(/|$)`,
          message: 'Arrows point one way: ui → shared ← host → platform. See ARCHITECTURE.md.',
        },
      ],
    },
  ],
})

/**
 * With these names the pattern becomes `^(\.\./)+(host|platform|simulators)(/|$)`. It matches
 * `../../host/account/x`, but neither `./host` nor `../hosts/x`, since the name must be a whole
 * path segment.
 */
const forWindow = closed('host', 'platform', 'simulators')
// Index 0 of the rule is its severity and index 1 its options, so `paths` joins `patterns` there
// and both apply. `closed` makes a new object on each call, so the other folders' bans don't
// change.
forWindow['no-restricted-imports'][1].paths = [
  {
    name: 'easy-peasy',
    importNames: ['computed'],
    message: 'The store would keep every earlier state in memory. Write a function of the state instead.',
  },
]

/** Texts for the user must name the computer and its keys as people do on their system. */
const systemWords = [
  'Literal[value=PATTERN]',
  'TemplateElement[value.raw=PATTERN]',
  'JSXText[value=PATTERN]',
].map((selector) => ({
  selector: selector.replace('PATTERN', '/\\b([Tt]his|your|the) Mac\\b|[⌘⌥]/'),
  message: 'Only Macs are called so, and only they have these keys. Use shared/systemWords.ts.',
}))

/** The messages of errors are written for the log. */
const errorTexts = {
  selector:
    "CallExpression[callee.object.name='toast'] :matches(MemberExpression[property.name='message'], CallExpression[callee.name='messageOf'])",
  message: 'Users would read "Error invoking remote method…". Use `toUserMessage`.',
}

export default tseslint.config(
  { ignores: ['dist/**', 'node_modules/**'] },
  {
    files: ['**/*.{ts,tsx}'],
    extends: [tseslint.configs.base],
    plugins: { 'react-hooks': hooks },
    languageOptions: { parserOptions: { projectService: true, tsconfigRootDir: import.meta.dirname } },
    rules: {
      '@typescript-eslint/no-floating-promises': 'error',
      '@typescript-eslint/no-misused-promises': ['error', { checksVoidReturn: { attributes: false } }],
      '@typescript-eslint/no-explicit-any': 'error',
      '@typescript-eslint/no-unused-vars': [
        'error',
        { argsIgnorePattern: '^_', varsIgnorePattern: '^_', ignoreRestSiblings: true },
      ],
      '@typescript-eslint/consistent-type-imports': 'error',
      'react-hooks/rules-of-hooks': 'error',
      'react-hooks/exhaustive-deps': 'error',
      'no-debugger': 'error',
      eqeqeq: ['error', 'always', { null: 'ignore' }],
    },
  },
  {
    files: ['ui/**', 'host/**'],
    ignores: ['**/*.test.*'],
    rules: {
      'no-restricted-syntax': ['error', ...systemWords, errorTexts],
      // Also keeps the `unknown` names of TVs out of texts. See `SavedTv`.
      '@typescript-eslint/restrict-template-expressions': 'error',
      '@typescript-eslint/restrict-plus-operands': 'error',
    },
  },
  {
    files: ['ui/**'],
    ignores: [
      '**/*.test.*',
      'ui/window/jsonStorage.ts',
      'ui/window/history/storedHistory.ts',
      'ui/window/account/**',
    ],
    rules: {
      'no-restricted-globals': [
        'error',
        {
          name: 'localStorage',
          message:
            'See "Where a setting is stored" in ARCHITECTURE.md, and use `jsonStorage` for the window\'s looks.',
        },
      ],
    },
  },
  {
    files: ['host/**'],
    ignores: ['**/*.test.*', 'host/**/test*.ts'],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          name: 'sharp',
          allowTypeImports: true,
          message: 'Broken pictures would end the host. Add a function to `pictureWork.ts` instead.',
        },
      ],
    },
  },
  { files: ['shared/**'], rules: closed('ui', 'host', 'platform', 'simulators') },
  { files: ['platform/**'], rules: closed('ui', 'host', 'shared', 'simulators') },
  { files: ['ui/**'], rules: forWindow },
  { files: ['host/**'], rules: closed('ui', 'simulators') },
  { files: ['simulators/**'], rules: closed('ui', 'host', 'platform', 'shared') },
  // Tests may import more than the code that they test, such as the simulated home.
  {
    files: ['host/**/*.test.{ts,tsx}', 'host/**/test*.ts', 'platform/**/*.test.{ts,tsx}'],
    rules: closed('ui'),
  },
  { files: ['ui/**/*.test.{ts,tsx}', 'ui/**/test*.ts'], rules: closed('host', 'platform') },
)
