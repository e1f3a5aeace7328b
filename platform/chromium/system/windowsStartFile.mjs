/** Node.js code that starts a script with its arguments as a process that keeps running when the terminal closes. */
export const startDetached =
  "require('child_process').spawn(process.execPath,process.argv.slice(1),{detached:true,stdio:'ignore'}).unref()"

/**
 * Returns the content of a .cmd file that starts Orvella. All parts of the command must be quoted already. A program
 * that a .cmd file starts directly keeps the file's console window open, and ends if the user closes this window. So
 * Node.js first starts Orvella as a process without a console, and the window closes at once.
 *
 * @param {string} quotedNode
 * @param {string[]} quotedArgs
 */
export const windowsStartFile = (quotedNode, quotedArgs) =>
  // `chcp 65001` is for paths with letters such as "ü", because the file is written in UTF-8.
  `@chcp 65001 >nul\r\n@${quotedNode} -e "${startDetached}" ${quotedArgs.join(' ')}\r\n`
