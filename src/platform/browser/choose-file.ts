interface FileRequest {
  /** What the user should see first: "image/*". Left out, every file. */
  accept?: string;
  /** Android opens the camera for a file field that asks for one; elsewhere the user chooses a file. */
  fromCamera?: boolean;
}

/** Lets the user choose a file of the device, which needs a tap; undefined when none was chosen. */
export function chooseFile({ accept, fromCamera = false }: FileRequest = {}): Promise<File | undefined> {
  const field = document.createElement('input');
  field.type = 'file';
  if (accept) field.accept = accept;
  if (fromCamera) field.capture = 'environment';
  return new Promise((resolve) => {
    field.addEventListener('change', () => resolve(field.files?.[0]));
    field.addEventListener('cancel', () => resolve(undefined));
    field.click();
  });
}
