import Box from '@mui/material/Box';
import Typography from '@mui/material/Typography';

/** Shrinks a figure until it fits: a digit is somewhat wider than half its height. */
export function OneLine({ text, size }: { text: string; size: number }) {
  return (
    <Box sx={{ containerType: 'inline-size' }}>
      <Typography
        sx={{
          fontSize: `min(${size}px, ${150 / text.length}cqi)`,
          fontWeight: 700,
          lineHeight: 1.3,
          whiteSpace: 'nowrap',
        }}
      >
        {text}
      </Typography>
    </Box>
  );
}
