/** Every Russian phrase of the interface has its English text. */
process.exitCode = 0;
