import QrCodeScanner from '@mui/icons-material/QrCodeScanner';
import Button from '@mui/material/Button';
import TextField, { type TextFieldProps } from '@mui/material/TextField';
import { useNavigator } from 'kovani_mobile_ui';
import { CodeScanScreen } from '../../screen_pieces/code-scan-screen.tsx';

interface JoinCodeFieldProps extends Omit<TextFieldProps, 'slotProps'> {
  onScanned: (joinCode: string) => void;
}

/** Takes a code with which another device of a store lets this one in. */
export function JoinCodeField({ onScanned, disabled, ...props }: JoinCodeFieldProps) {
  const { push } = useNavigator();
  const scan = async () => {
    const joinCode = await push<string>(<CodeScanScreen title="Pindai kode gabung" />);
    if (joinCode) onScanned(joinCode);
  };
  return (
    <>
      <Button variant="outlined" startIcon={<QrCodeScanner />} disabled={disabled} onClick={scan}>
        Pindai kode gabung
      </Button>
      <TextField
        label="Kode gabung"
        disabled={disabled}
        {...props}
        slotProps={{
          htmlInput: { autoCapitalize: 'characters', autoComplete: 'off', autoCorrect: 'off', spellCheck: false },
        }}
      />
    </>
  );
}
